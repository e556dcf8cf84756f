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

/** One entry of the menu of a page. It shows nothing where it stands: the open menu shows it. */
@Component({ selector: 'core-context-menu-item', template: '' })
export class CoreContextMenuItemComponent implements OnInit, OnChanges, OnDestroy {
  /** May hold HTML. */
  @Input() content?: string;
  /** Icon before the text. */
  @Input() iconDescription?: string;
  /** Icon after the text. "spinner" says that the action is under way. */
  @Input() iconAction?: string;
  @Input({ transform: isOn }) iconSlash = false;
  /** Accessible name of the icon before the text. */
  @Input() ariaDescription?: string;
  /** Accessible name of the entry. Its text when absent. */
  @Input() ariaAction?: string;
  /** Link to open, for an entry without an action. */
  @Input() href?: string;
  /** Whether the app's own screens are tried first for the link. */
  @Input() captureLink?: any;
  /** "yes", "no" or "check": whether the browser is logged in to the site. */
  @Input() autoLogin?: string;
  /** Whether the menu closes with a click on the entry. True when absent. */
  @Input() closeOnClick?: boolean | string;
  /** The highest one comes first. */
  @Input({ transform: (value: unknown) => Number(value) || 1 }) priority = 1;
  @Input() badge?: string;
  @Input() badgeClass?: string;
  @Input({ transform: isOn }) hidden = false;
  /** Whether it does what pulling the page down does, or stands in its place now and then. */
  @Input({ transform: isOn }) refreshes = false;
  /** Gives a function that closes the menu, for an action that kept it open. */
  @Output() readonly action = new EventEmitter<() => void>();
  /** The entry has closed the menu. */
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
