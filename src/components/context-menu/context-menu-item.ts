import {
  Component,
  EventEmitter,
  Input,
  OnChanges,
  OnDestroy,
  OnInit,
  Output,
  SimpleChanges,
  inject,
} from '@angular/core';
import { isOn } from '@providers/utils/utils/flags';
import { CoreContextMenuComponent } from './context-menu';

/** One entry of a page's menu. The element itself renders nothing: the open menu shows the entry. */
@Component({ selector: 'core-context-menu-item', template: '' })
export class CoreContextMenuItemComponent implements OnInit, OnChanges, OnDestroy {
  /** May contain HTML. */
  @Input() content?: string;
  /** Icon before the text. */
  @Input() iconDescription?: string;
  /** Icon after the text. "spinner" means that the action is running. */
  @Input() iconAction?: string;
  @Input({ transform: isOn }) iconSlash = false;
  /** Accessible name of the icon before the text. */
  @Input() ariaDescription?: string;
  /** Accessible name of the entry. Default: its text. */
  @Input() ariaAction?: string;
  /** Link to open, for an entry without an action. */
  @Input() href?: string;
  /** Whether to open the link in a page of the app if possible. */
  @Input() captureLink?: any;
  /** "yes", "no" or "check": whether to log the browser in to the site. */
  @Input() autoLogin?: string;
  /** Whether the menu closes after a click on the entry. Default: true. */
  @Input() closeOnClick?: boolean | string;
  /** The entry with the highest value comes first. */
  @Input({ transform: (value: unknown) => Number(value) || 1 }) priority = 1;
  @Input() badge?: string;
  @Input() badgeClass?: string;
  @Input({ transform: isOn }) hidden = false;
  /** Whether the entry refreshes the page as pull-to-refresh does, or sometimes replaces such an entry. */
  @Input({ transform: isOn }) refreshes = false;
  /** Emits a function that closes the menu, for an action that keeps it open. */
  @Output() readonly action = new EventEmitter<() => void>();
  /** Emits after the entry has closed the menu. */
  @Output() readonly onClosed = new EventEmitter<void>();

  hasAction = false;

  private readonly ctxtMenu = inject(CoreContextMenuComponent);
  private destroyed = false;

  ngOnInit(): void {
    this.hasAction = this.action.observed;
    if (this.hasAction) {
      this.href = '';
    }
    this.captureLink = this.href ? this.getBooleanValue(this.captureLink, false) : false;
    this.autoLogin ||= 'check';
    this.closeOnClick = this.getBooleanValue(this.closeOnClick, true);

    if (!this.destroyed) {
      this.ctxtMenu.addItem(this);
    }
  }

  ngOnChanges({ hidden }: SimpleChanges<CoreContextMenuItemComponent>): void {
    if (hidden && !hidden.firstChange) {
      this.ctxtMenu.itemsChanged();
    }
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    this.ctxtMenu.removeItem(this);
  }

  getBooleanValue(value: unknown, defaultValue: boolean): boolean {
    return value === undefined || value === null ? defaultValue : !!value && value !== 'false';
  }
}
