import { Component, EventEmitter, Input, Output } from '@angular/core';

/** One option in the menu of a page. */
@Component({ selector: 'core-context-menu-item', template: '' })
export class CoreContextMenuItemComponent {
  @Input() content?: string;
  @Input() iconDescription?: string;
  @Input() iconAction?: string;
  @Input() iconSlash?: boolean;
  @Input() ariaDescription?: string;
  @Input() ariaAction?: string;
  @Input() href?: string;
  @Input() captureLink?: any;
  @Input() autoLogin?: string;
  @Input() closeOnClick?: boolean | string;
  @Input() priority?: number;
  @Input() badge?: string;
  @Input() badgeClass?: string;
  @Input() hidden?: boolean;
  /** Gives a function that closes the menu. */
  @Output() readonly action = new EventEmitter<() => void>();
  @Output() readonly onClosed = new EventEmitter<void>();
}
