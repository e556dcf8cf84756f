import { Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonCalendarPageState } from '../../classes/page-state';

/** The common header buttons of all pages with events. */
@Component({
  selector: 'addon-calendar-page-menu',
  templateUrl: './page-menu.html',
  imports: [CoreContextMenuItemComponent, CoreNavBarButtonsComponent, PAGE_PARTS],
})
export class AddonCalendarPageMenuComponent {
  @Input({ required: true }) state!: AddonCalendarPageState;
  /** Whether the page has loaded its first data. */
  @Input() loaded = false;
  /** Emits when the user wants to synchronise and reload. The value is a function that closes the menu. */
  @Output() readonly refresh = new EventEmitter<() => void>();
}
