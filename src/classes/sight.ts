import { ChangeDetectorRef, ElementRef, NgZone, inject } from '@angular/core';
import { promiseDefer } from '@providers/utils/async';

/**
 * For a component that stands in a list hundreds of times, and whose element has the style `content-visibility: auto`: out
 * of sight it isn't checked for changes, and its template can leave out what is costly. Made in a field of the component.
 * Where the browser doesn't tell, it counts as seen.
 */
export class Sight {
  isSeen = !('ContentVisibilityAutoStateChangeEvent' in window);

  private readonly seeing = promiseDefer();
  /** Settles when the element is in sight for the first time. */
  readonly firstSeen = this.seeing.promise;

  private isDetached = false;
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly view = inject(ChangeDetectorRef);
  private readonly zone = inject(NgZone);

  constructor() {
    if (this.isSeen) {
      this.seeing.resolve();
    }
    this.zone.runOutsideAngular(() =>
      this.element.addEventListener('contentvisibilityautostatechange', event => {
        if (event.target === this.element) {
          this.change(!(event as ContentVisibilityAutoStateChangeEvent).skipped);
        }
      }),
    );
  }

  /** Has the element follow a change that mustn't wait until it is seen. */
  update(): void {
    if (this.isDetached) {
      this.view.detectChanges();
    }
  }

  private change(isSeen: boolean): void {
    this.isSeen = isSeen;
    this.isDetached = !isSeen;
    if (isSeen) {
      this.seeing.resolve();
      // Outside of the zone, one check follows for all that come into sight together.
      this.view.reattach();
      this.view.markForCheck();
    } else {
      this.view.detectChanges();
      this.view.detach();
    }
  }
}
