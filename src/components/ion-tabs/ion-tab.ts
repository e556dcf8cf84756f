import {
  Component,
  ElementRef,
  HostBinding,
  Input,
  OnChanges,
  OnDestroy,
  OnInit,
  SimpleChanges,
  ViewChild,
  inject,
} from '@angular/core';
import { CoreNavOptions, CorePageParams } from '@providers/navigator';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { CoreNavComponent } from '../nav/nav';
import { CoreIonTabsComponent } from './ion-tabs';

/** How long a page waits while another one is still opening, in milliseconds. */
const TRANSITION_WAIT = 250;

let lastId = 0;

/** One tab of the main menu, with a stack of pages of its own. The stack is made when the tab is first shown. */
@Component({
  selector: 'core-ion-tab',
  template: `
    @if (isVisited) {
      <core-nav #nav [root]="root ?? ''" [rootParams]="rootParams" />
    }
  `,
  styleUrl: 'ion-tab.scss',
  imports: [CoreNavComponent],
  host: { role: 'tabpanel' },
})
export class CoreIonTabComponent implements OnInit, OnChanges, OnDestroy {
  private readonly tabs = inject(CoreIonTabsComponent);
  readonly element: HTMLElement = inject(ElementRef).nativeElement;

  /** Name of the page at the bottom of the stack. */
  @Input() root?: string;
  @Input() rootParams?: CorePageParams;
  @Input() tabTitle?: string;
  @Input() tabIcon?: string;
  @Input() tabBadge?: string;
  @Input({ transform: isTrueOrOne }) enabled = true;
  @Input({ transform: isTrueOrOne }) show = true;

  @ViewChild('nav') nav?: CoreNavComponent;

  @HostBinding('id') readonly id = `core-ion-tab-${++lastId}`;
  readonly buttonId = `${this.id}-button`;
  isVisited = false;

  @HostBinding('attr.aria-labelledby')
  get labelledBy(): string {
    return this.buttonId;
  }

  @HostBinding('class.core-tab-selected')
  get isSelected(): boolean {
    return this.tabs.getSelected() === this;
  }

  ngOnInit(): void {
    this.tabs.add(this, true);
  }

  ngOnChanges(changes: SimpleChanges): void {
    // A stack that stands already keeps its pages when only the record of parameters is another one.
    if (changes['root'] && !changes['root'].firstChange && this.nav && this.root) {
      void this.nav.setRoot(this.root, this.rootParams);
    }
  }

  ngOnDestroy(): void {
    this.tabs.remove(this);
  }

  /** Opens a page, unless the same one is on top already: on a slow device people tap twice. */
  async push(page: string, params: CorePageParams = {}, options?: CoreNavOptions): Promise<void> {
    if (!this.nav || this.nav.isTransitioning()) {
      await new Promise(resolve => setTimeout(resolve, TRANSITION_WAIT));

      return this.push(page, params, options);
    }
    const top = this.nav.getActive();
    if (top?.name !== page || JSON.stringify(top.params) !== JSON.stringify(params)) {
      await this.nav.push(page, params, options);
    }
  }

  setSelected(selected: boolean): void {
    this.isVisited ||= selected;
    this.nav?.setShown(selected);
  }
}
