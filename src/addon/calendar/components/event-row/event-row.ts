import { Component, Input, booleanAttribute } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonCalendarEvent } from '../../records';
import { AddonCalendarEventIconComponent } from '../event-icon/event-icon';

/** An event in a list. Its time is passed as content. */
@Component({
  selector: 'addon-calendar-event-row',
  templateUrl: './event-row.html',
  styleUrl: './event-row.scss',
  imports: [AddonCalendarEventIconComponent, PAGE_PARTS],
})
export class AddonCalendarEventRowComponent {
  @Input({ required: true }) event!: AddonCalendarEvent;
  @Input({ transform: booleanAttribute }) isSelected = false;
}
