import { Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonCalendarPageState } from '../../classes/page-state';

/** Puts into the header of a page with events what all of them have there. */
@Component({
  selector: 'addon-calendar-page-menu',
  templateUrl: './page-menu.html',
  imports: [CoreContextMenuItemComponent, CoreNavBarButtonsComponent, PAGE_PARTS],
})
export class AddonCalendarPageMenuComponent {
  @Input({ required: true }) state!: AddonCalendarPageState;
  /** Whether the page has anything yet. */
  @Input() loaded = false;
  /** The user wants to have everything sent and loaded. Gives a function that closes the menu. */
  @Output() readonly refresh = new EventEmitter<() => void>();
}
