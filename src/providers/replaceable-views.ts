import { ChangeDetectorRef, DestroyRef, ElementRef, inject } from '@angular/core';

interface ReplaceableView {
  changes: ChangeDetectorRef;
  element: HTMLElement;
}

/** What is replaced by a notice if it can't be drawn. Views inside of others come after them. */
export const replaceableViews = new Set<ReplaceableView>();

/** Call it while a component is created that shows what a site has sent. It isn't replaced while it contains unsent work. */
export function replaceIfBroken(): void {
  const view = { changes: inject(ChangeDetectorRef), element: inject(ElementRef).nativeElement };
  replaceableViews.add(view);
  inject(DestroyRef).onDestroy(() => replaceableViews.delete(view));
}
