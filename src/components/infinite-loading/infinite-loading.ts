import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  EventEmitter,
  Input,
  NgZone,
  OnChanges,
  OnDestroy,
  Output,
  SimpleChanges,
  ViewChild,
  inject,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonInfiniteScroll } from '@ionic/angular/ion-infinite-scroll';
import { IonInfiniteScrollContent } from '@ionic/angular/ion-infinite-scroll-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { isOn } from '@providers/utils/utils/flags';

/** Milliseconds until new items have been rendered and push the end out of view. */
const RENDER_TIME = 400;
/** For a list that scrolls upwards: number of screen heights before its start at which more is loaded. */
const SCREENS_AHEAD = 2;

/** Tells the framework that loading has finished. */
type InfiniteScroll = Pick<HTMLIonInfiniteScrollElement, 'complete'>;

/** Loads more items when the end of a list comes into view, or when the user asks for it. */
@Component({
  selector: 'core-infinite-loading',
  templateUrl: './infinite-loading.html',
  styleUrl: './infinite-loading.scss',
  imports: [
    IonButton,
    IonInfiniteScroll,
    IonInfiniteScrollContent,
    IonSpinner,
    NgTemplateOutlet,
    TranslatePipe,
  ],
})
export class CoreInfiniteLoadingComponent implements OnChanges, OnDestroy {
  /** Whether there is more to load. */
  @Input({ transform: isOn }) enabled = false;
  /** Whether the last load failed. Then only the user can start the next one. */
  @Input({ transform: isOn }) error = false;
  /** "top" for a list that grows upwards. */
  @Input() position: 'top' | 'bottom' = 'bottom';
  /**
   * Whether the page scrolls from its end, by `flex-direction: column-reverse`: new items above then don't move the
   * others, and the scroll position needs no correction.
   */
  @Input({ transform: isOn }) fromEnd = false;
  /** Emits when more items are needed. The page calls the function when it has finished, even after a failure. */
  @Output() readonly action = new EventEmitter<() => void>();

  protected loadingMore = false;
  /** The element whose scroll event started the load. */
  protected infiniteScroll?: InfiniteScroll;

  @ViewChild('topbutton') private readonly topButton?: ElementRef<HTMLElement>;
  @ViewChild('infinitescroll', { read: ElementRef }) private readonly scrollTrigger?: ElementRef<HTMLElement>;
  @ViewChild('bottombutton') private readonly bottomButton?: ElementRef<HTMLElement>;
  @ViewChild('spinnercontainer') private readonly spinnerContainer?: ElementRef<HTMLElement>;
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly timers = new Set<ReturnType<typeof setTimeout>>();
  private readonly listeners = new AbortController();
  private watchedScroller?: HTMLElement;
  private readonly zone = inject(NgZone);

  ngOnChanges(changes: SimpleChanges<CoreInfiniteLoadingComponent>): void {
    if (changes.enabled && this.enabled && (this.position === 'bottom' || this.fromEnd)) {
      this.later(() => this.checkScroll(), RENDER_TIME);
    }
  }

  ngOnDestroy(): void {
    this.listeners.abort();
    this.timers.forEach(timer => clearTimeout(timer));
  }

  loadMore(infiniteScroll?: InfiniteScroll): void {
    if (this.loadingMore) {
      return;
    }

    this.infiniteScroll = infiniteScroll;
    this.loadingMore = true;
    this.action.emit(() => this.complete());
  }

  complete(): void {
    if (this.position === 'top' && !this.fromEnd) {
      // The trigger is still in view, and would fire again at once.
      this.later(() => this.completeLoadMore(), RENDER_TIME);
    } else {
      this.completeLoadMore();
    }
  }

  /** Height in pixels, for site plugins that correct the scroll position when items are added above. */
  getHeight(): number {
    return [this.topButton, this.scrollTrigger, this.bottomButton, this.spinnerContainer].reduce(
      (height, block) =>
        height + (block ? this.domUtils.getElementHeight(block.nativeElement, true, true, true) : 0),
      0,
    );
  }

  private completeLoadMore(): void {
    this.loadingMore = false;
    void this.infiniteScroll?.complete();
    this.infiniteScroll = undefined;
    this.later(() => this.checkScroll(), 0);
  }

  /** A list that is shorter than the screen can't be scrolled: makes the trigger check its position again. */
  private async checkScroll(): Promise<void> {
    const scroller = await this.element.closest('ion-content')?.getScrollElement();
    if (this.fromEnd && scroller) {
      this.watch(scroller);
    }
    scroller?.dispatchEvent(new Event('scroll'));
  }

  /** Loads more when the start of a page that scrolls from its end comes near. Its scroll positions are negative. */
  private watch(scroller: HTMLElement): void {
    if (scroller === this.watchedScroller) {
      return;
    }
    this.watchedScroller = scroller;
    const scrolled = (): void => {
      const isNear = scroller.scrollHeight + scroller.scrollTop < (1 + SCREENS_AHEAD) * scroller.clientHeight;
      if (isNear && this.enabled && !this.error && !this.loadingMore) {
        this.zone.run(() => this.loadMore());
      }
    };
    const options = { passive: true, signal: this.listeners.signal };
    this.zone.runOutsideAngular(() => scroller.addEventListener('scroll', scrolled, options));
  }

  private later(action: () => unknown, time: number): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      action();
    }, time);
    this.timers.add(timer);
  }
}
