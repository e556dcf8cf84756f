import { DestroyRef, ElementRef, inject } from '@angular/core';
import { CoreDisplayableError, CoreDomUtilsProvider } from './utils/dom';

/** What covers a screen part, or stands in its place. */
const OUT_OF_SIGHT = '.ion-page-hidden, core-ion-tab:not(.core-tab-selected), core-tab:not(.selected)';

/** Whether the user has left the page or tab in which an element stands. */
export function isLeft(element: Element): boolean {
  return !!element.closest(OUT_OF_SIGHT);
}

/** @param text Translation key, for a failure that says nothing itself. */
export type CoreLoadFailureTeller = (error: CoreDisplayableError, text: string) => void;

/**
 * Gives what tells the user that a screen couldn't be loaded, unless they read something else by now: a page that they have
 * left says nothing. What they have done themselves, such as saving, is told wherever they are, and not by this.
 */
export function injectLoadFailureTeller(): CoreLoadFailureTeller {
  const domUtils = inject(CoreDomUtilsProvider);
  const destroyRef = inject(DestroyRef);
  const element: HTMLElement = inject(ElementRef).nativeElement;

  return (error, text) => {
    if (!destroyRef.destroyed && !isLeft(element)) {
      void domUtils.showErrorModalDefault(error, text, true);
    }
  };
}
