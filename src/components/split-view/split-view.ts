import {
  AfterViewInit,
  Component,
  DestroyRef,
  ElementRef,
  HostBinding,
  Input,
  NgZone,
  OnDestroy,
  ViewChild,
  inject,
} from '@angular/core';
import { CoreNavComponent } from '@components/nav/nav';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreNavStack, CorePageEntry, CorePageParams } from '@providers/navigator';
import { findStops } from '@providers/utils/dom/focus';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Widths from which on both panes fit, in pixels. */
const BREAKPOINTS: Record<string, number> = { xs: 0, sm: 576, md: 768, lg: 992, xl: 1200 };
/** How long a page waits once for the screen to say whether both panes are shown, in milliseconds. */
const FIRST_REPORT_TIME = 200;
const PLACEHOLDER = 'CoreSplitViewPlaceholderPage';

interface ItemPage {
  page: string;
  params: CorePageParams;
}

/**
 * Shows a list and, where the screen is wide enough, the chosen item beside it. The page with the list hands every item
 * page to `push` and never asks where it opens.
 */
@Component({
  selector: 'core-split-view',
  templateUrl: 'split-view.html',
  styleUrl: 'split-view.scss',
  imports: [CoreNavComponent],
})
export class CoreSplitViewComponent implements AfterViewInit, OnDestroy {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly masterNav = inject(CoreNavStack);
  private readonly zone = inject(NgZone);
  private readonly destroyRef = inject(DestroyRef);

  /** When both panes are shown: a breakpoint's name, a media query, or a yes or no. */
  @Input({ transform: readCondition }) when: string | boolean = 'md';

  @ViewChild('detailNav') private detailNav?: CoreNavComponent;

  /** Whether both panes are shown. Not set before the first report of the layout. */
  @HostBinding('class.core-split-view-on') isEnabled?: boolean;
  /** Whether a page beside the list covers it, since it can't be moved onto it. */
  @HostBinding('class.core-split-view-covered') isCovered = false;
  readonly placeholder = PLACEHOLDER;

  private isOpening = false;
  /** The item that was opened last. */
  private chosen?: ItemPage;
  /** Settles when the pages have arrived where they were last sent. */
  private arrival: Promise<unknown> = Promise.resolve();
  /** The last page that was opened above the list. */
  private loadDetailPage?: ItemPage;
  private ignoreSplitChanged = false;
  /** Whether the item that opens was clicked in the list, and doesn't open by itself. */
  private isChosenByUser = false;
  /** What readers are told to be the current one in the list. */
  private markedRow?: HTMLElement;
  private readonly rowObserver = new MutationObserver(() => this.markRow());
  private query?: MediaQueryList;

  constructor() {
    // Turning the device must not move the page of a recording that runs.
    const capture = inject(CoreFileUploaderProvider).onAudioCapture.subscribe(isRecording => {
      this.ignoreSplitChanged = isRecording;
      this.reportWidth();
    });
    this.destroyRef.onDestroy(() => capture.unsubscribe());
  }

  /** Whether the list may mark its item: that may have been taken away since. */
  @HostBinding('class.core-split-item-shown')
  get isItemShown(): boolean {
    return this.detailNav?.getViews()[0]?.params === this.chosen?.params;
  }

  ngAfterViewInit(): void {
    this.detailNav!.viewDidEnter.subscribe(({ name }) => (this.isCovered &&= name !== PLACEHOLDER));
    // The page around this one has to be complete before pages move.
    setTimeout(() => this.watchWidth());
    this.guideKeyboard();
  }

  ngOnDestroy(): void {
    this.query?.removeEventListener('change', this.reportWidth);
    this.rowObserver.disconnect();
  }

  getMasterNav(): CoreNavStack {
    return this.masterNav;
  }

  getDetailsNav(): CoreNavStack {
    return this.isOn() ? this.detailNav! : this.masterNav;
  }

  /** Whether both panes are shown. */
  isOn(): boolean {
    return !!this.isEnabled;
  }

  /**
   * Opens a page beside the list, or above it. A call while another one runs is dropped.
   *
   * @returns Whether it is there now, so that the list can mark its item: the page before it may have refused to go.
   */
  async push(page: string, params: CorePageParams = {}, retrying?: boolean): Promise<boolean> {
    // The user may have left before the layout was known.
    if (this.destroyRef.destroyed || this.isOpening) {
      return false;
    }
    if (this.isEnabled === undefined && !retrying) {
      await new Promise(resolve => setTimeout(resolve, FIRST_REPORT_TIME));

      return this.push(page, params, true);
    }

    const item = { page, params };
    this.isOpening = true;
    try {
      if (!this.isEnabled) {
        this.loadDetailPage = item;
      }
      const navigation = this.isEnabled
        ? this.detailNav!.setRoot(page, params)
        : this.masterNav.push(page, params);
      this.arrival = navigation.catch(() => undefined);
      if (!(await navigation)) {
        return false;
      }
      this.chosen = item;
      if (this.isEnabled && this.isChosenByUser) {
        // By keyboard, the chosen page would be many stops away from its row.
        this.detailNav!.getActive()?.focus();
      }

      return true;
    } finally {
      this.isOpening = false;
      this.isChosenByUser = false;
    }
  }

  emptyDetails(): void {
    this.loadDetailPage = undefined;
    void this.detailNav?.setRoot(PLACEHOLDER);
  }

  onSplitPaneChanged(isOn: boolean): void {
    if (this.ignoreSplitChanged || this.isEnabled === isOn) {
      return;
    }
    this.isEnabled = isOn;
    this.isCovered = false;
    this.arrival = this.arrival.then(() => this.movePages(isOn)).catch(() => undefined);
  }

  /** Takes an item page that lies on the list to its place beside it. */
  async activateSplitView(): Promise<void> {
    const master = this.getMasterPage();
    const active = this.masterNav.getActive();
    if (
      !master ||
      !active ||
      this.masterNav.getPrevious(active)?.name !== master.name ||
      mayHoldWork(active)
    ) {
      return;
    }
    const remembered = this.loadDetailPage;
    this.loadDetailPage = undefined;
    if (active.name !== master.name) {
      await this.masterNav.pop({ animate: false });
      await this.detailNav!.setRoot(active.name, active.params);
    } else if (remembered) {
      await this.detailNav!.setRoot(remembered.page, remembered.params);
    }
  }

  /** Puts the item page onto the list, so that the user goes on seeing it. */
  async deactivateSplitView(): Promise<void> {
    const detail = this.detailNav?.getActive();
    if (!detail || detail.name === PLACEHOLDER) {
      return;
    }
    if (mayHoldWork(detail)) {
      this.isCovered = true;
      // The way back to the list leads there.
      await this.detailNav!.insert(0, PLACEHOLDER);

      return;
    }
    this.detailNav!.setShown(false);
    const index = this.masterNav.getViews().indexOf(this.getMasterPage()!) + 1;
    await this.masterNav.insert(index, detail.name, detail.params, { animate: false });
  }

  /** The page that holds this component. While that page is being opened, its stack doesn't list it yet. */
  private getMasterPage(): CorePageEntry | undefined {
    return this.masterNav.getViews().find(view => view.element?.contains(this.host));
  }

  private async movePages(isOn: boolean): Promise<void> {
    // The screen may have changed again meanwhile.
    if (isOn !== this.isEnabled) {
      return;
    }
    if (isOn) {
      if (this.detailNav!.getViews()[0]?.name === PLACEHOLDER) {
        // Not when it stands alone.
        await this.detailNav!.remove(0);
      }
      await this.activateSplitView();
      this.detailNav!.setShown(true);
    } else {
      await this.deactivateSplitView();
    }
  }

  /** Leads it from the list to the item that was chosen there, and with the Escape key back to its row. */
  private guideKeyboard(): void {
    const [master, detail] = this.host.children as unknown as HTMLElement[];
    master.addEventListener('click', () => (this.isChosenByUser = this.isOpening));
    detail.addEventListener('keydown', ({ key }) => key === 'Escape' && this.markedRow?.focus());
    // Lists mark the item that stands beside them by a class, for the eye.
    const classes = { attributes: true, attributeFilter: ['class'] };
    this.rowObserver.observe(this.host, classes);
    this.rowObserver.observe(master, { ...classes, childList: true, subtree: true });
  }

  private markRow(): void {
    const item = this.isEnabled && this.isItemShown && this.host.querySelector('.core-split-item-selected');
    const row = item ? findStops(item)[0] : undefined;
    if (row !== this.markedRow) {
      this.markedRow?.removeAttribute('aria-current');
      row?.setAttribute('aria-current', 'true');
      this.markedRow = row;
    }
  }

  private watchWidth(): void {
    if (this.destroyRef.destroyed) {
      return;
    }
    if (typeof this.when === 'boolean') {
      this.onSplitPaneChanged(this.when);

      return;
    }
    const width = BREAKPOINTS[this.when];
    this.query = matchMedia(width === undefined ? this.when : `(min-width: ${width}px)`);
    this.query.addEventListener('change', this.reportWidth);
    this.reportWidth();
  }

  private readonly reportWidth = (): void =>
    this.zone.run(() => this.query && this.onSplitPaneChanged(this.query.matches));
}

/** Templates may give a yes or no as a text. */
function readCondition(value: string | boolean): string | boolean {
  return /^(true|false|[01])$/.test(String(value)) ? isTrueOrOne(value) : value;
}

/** Pages change places by being made anew, which would throw away what was typed on one that asks before it goes. */
function mayHoldWork(page: CorePageEntry): boolean {
  return !!page.instance?.ionViewCanLeave;
}
