import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ContentChild,
  ElementRef,
  EventEmitter,
  HostBinding,
  Input,
  OnDestroy,
  OnInit,
  Output,
  TemplateRef,
  forwardRef,
  inject,
} from '@angular/core';
import type { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CORE_TAB } from '@components/tokens';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { CoreTabsComponent } from './tabs';

let lastId = 0;

/**
 * One of the views in `core-tabs`. Its content is in a template, so that it isn't rendered before the tab is
 * first selected:
 *
 *     <core-tab [title]="'…' | translate"><ng-template>…</ng-template></core-tab>
 */
@Component({
  selector: 'core-tab',
  template: `
    @if (loaded && template) {
      <ng-container [ngTemplateOutlet]="template" />
    }
  `,
  styleUrl: 'tab.scss',
  imports: [NgTemplateOutlet],
  // Otherwise the browser would show the title as a tooltip for the whole content.
  host: { role: 'tabpanel', '[attr.title]': 'null' },
  providers: [{ provide: CORE_TAB, useExisting: forwardRef(() => CoreTabComponent) }],
})
export class CoreTabComponent implements OnInit, OnDestroy {
  @Input() title?: string;
  @Input() icon?: string;
  @Input() badge?: string | number;
  /** Colour name. */
  @Input() badgeStyle?: string;
  /** Whether the tab can be selected. */
  @Input({ transform: isTrueOrOne }) enabled = true;
  /** Whether the tab is shown in the bar. */
  @Input({ transform: isTrueOrOne })
  set show(value: boolean) {
    if (value !== this.isShown) {
      this.isShown = value;
      this.tabs.tabVisibilityChanged();
    }
  }
  get show(): boolean {
    return this.isShown;
  }
  @HostBinding('id') @Input() id = '';
  @Output() readonly ionSelect = new EventEmitter<CoreTabComponent>();

  @ContentChild(TemplateRef) template?: TemplateRef<unknown>;

  readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly tabs = inject(CoreTabsComponent);
  private readonly domUtils = inject(CoreDomUtilsProvider);

  loaded = false;
  private isShown = true;
  private scroller?: HTMLElement;

  @HostBinding('attr.aria-labelledby')
  get labelledBy(): string {
    return `${this.id}-tab`;
  }

  get isSelected(): boolean {
    return this.tabs.getSelected() === this;
  }

  ngOnInit(): void {
    this.id ||= `core-tab-${++lastId}`;
    this.tabs.registerTab(this);
  }

  ngOnDestroy(): void {
    this.tabs.removeTab(this);
  }

  selectTab(): void {
    this.element.classList.add('selected');
    this.loaded = true;
    this.ionSelect.emit(this);
    this.showHideNavBarButtons(true);
    void this.followScroll();
  }

  unselectTab(): void {
    this.element.classList.remove('selected');
    this.showHideNavBarButtons(false);
  }

  /** Hides the title from screen readers too while it isn't in the bar. */
  updateAriaHidden(): void {
    document.getElementById(`${this.id}-tab`)?.setAttribute('aria-hidden', String(!this.isShown));
  }

  getChildrenNavBarButtons(): CoreNavBarButtonsComponent[] {
    return [...this.element.querySelectorAll('core-navbar-buttons')]
      .map(element => this.domUtils.getInstanceByElement(element))
      .filter(instance => instance);
  }

  /** Shows or hides the buttons that the tab's content has put into the page's header. */
  showHideNavBarButtons(show: boolean): void {
    this.getChildrenNavBarButtons().forEach(buttons => buttons.forceHide(!show));
  }

  private async followScroll(): Promise<void> {
    if (!this.scroller) {
      try {
        const scroller = await this.domUtils.waitElementToExist(() =>
          this.element.querySelector('ion-content')?.shadowRoot?.querySelector('.inner-scroll'),
        );
        if (this.scroller) {
          return;
        }
        this.scroller = scroller;
      } catch {
        return;
      }
      // With the focus on it, arrow keys scroll it even if nothing in it can have the focus.
      this.scroller.tabIndex = 0;
      this.scroller.role = 'region';
      this.scroller.ariaLabel = this.title ?? null;
      this.scroller.addEventListener('scroll', () => this.tabs.showHideTabs(this.scroller!));
    }
    this.tabs.showHideTabs(this.scroller);
  }
}
