import {
  AfterViewInit,
  Component,
  DestroyRef,
  HostBinding,
  Input,
  NgZone,
  OnDestroy,
  OnInit,
  ViewChild,
  inject,
} from '@angular/core';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreNavStack, CorePageParams } from '@providers/navigator';
import { CoreNavComponent } from '../nav/nav';

/** Widths from which on both panes fit, in pixels. */
const BREAKPOINTS: Record<string, number> = { xs: 0, sm: 576, md: 768, lg: 992, xl: 1200 };
/** How long a page waits once for the screen to say whether both panes are shown, in milliseconds. */
const FIRST_REPORT_TIME = 200;
const PLACEHOLDER = 'CoreSplitViewPlaceholderPage';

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
export class CoreSplitViewComponent implements OnInit, AfterViewInit, OnDestroy {
  private readonly masterNav = inject(CoreNavStack);
  private readonly zone = inject(NgZone);

  /** When both panes are shown: a breakpoint's name, a media query, or a yes or no. */
  @Input() when: string | boolean = 'md';

  @ViewChild('detailNav') private detailNav?: CoreNavComponent;

  /** Not set before the first report of the layout. */
  isEnabled?: boolean;
  readonly placeholder = PLACEHOLDER;

  private masterPageName = '';
  private masterPageIndex = 0;
  private pushOngoing = false;
  /** The last page that was opened above the list. */
  private loadDetailPage?: { page: string; params?: CorePageParams };
  private ignoreSplitChanged = false;
  private query?: MediaQueryList;

  constructor() {
    // Turning the device must not move the page of a recording that runs.
    const capture = inject(CoreFileUploaderProvider).onAudioCapture.subscribe(
      isRecording => (this.ignoreSplitChanged = isRecording),
    );
    inject(DestroyRef).onDestroy(() => capture.unsubscribe());
  }

  @HostBinding('class.core-split-view-on')
  get isSplit(): boolean {
    return !!this.isEnabled;
  }

  ngOnInit(): void {
    const views = this.masterNav.getViews();
    // The page is on its way onto the stack while it is made.
    this.masterPageIndex = Math.max(0, views.length - 1);
    this.masterPageName = views.at(-1)?.name ?? '';
  }

  ngAfterViewInit(): void {
    // The page around this one has to be complete before pages move.
    setTimeout(() => this.watchWidth());
  }

  ngOnDestroy(): void {
    this.query?.removeEventListener('change', this.reportWidth);
    this.query = undefined;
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

  /** Opens a page beside the list, or above it. A call while another one runs is dropped. */
  async push(page: string, params?: CorePageParams, retrying?: boolean): Promise<void> {
    if (this.pushOngoing) {
      return;
    }
    if (this.isEnabled === undefined && !retrying) {
      setTimeout(() => void this.push(page, params, true), FIRST_REPORT_TIME);

      return;
    }

    this.pushOngoing = true;
    try {
      if (this.isEnabled) {
        await this.detailNav!.setRoot(page, params);
      } else {
        this.loadDetailPage = { page, params };
        await this.masterNav.push(page, params);
      }
    } finally {
      this.pushOngoing = false;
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
    void (isOn ? this.activateSplitView() : this.deactivateSplitView());
  }

  /** Takes an item page that lies on the list to its place beside it. */
  async activateSplitView(): Promise<void> {
    const active = this.masterNav.getActive();
    if (!active || this.masterNav.getPrevious(active)?.name !== this.masterPageName) {
      return;
    }
    const remembered = this.loadDetailPage;
    this.loadDetailPage = undefined;
    if (active.name !== this.masterPageName) {
      await this.masterNav.pop({ animate: false });
      await this.detailNav!.setRoot(active.name, active.params);
    } else if (remembered) {
      await this.detailNav!.setRoot(remembered.page, remembered.params);
    }
  }

  /** Puts the item page onto the list, so that the user goes on seeing it. */
  async deactivateSplitView(): Promise<void> {
    const detail = this.detailNav?.getActive();
    if (detail && detail.name !== PLACEHOLDER) {
      await this.masterNav.insert(this.masterPageIndex + 1, detail.name, detail.params, { animate: false });
    }
  }

  private watchWidth(): void {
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
    this.zone.run(() => {
      if (this.query) {
        this.onSplitPaneChanged(this.query.matches);
      }
    });
}
