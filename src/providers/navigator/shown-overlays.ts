/** What can stand above the pages and be closed. Toasts can't: they go by themselves. */
const OVERLAYS = ['ion-modal', 'ion-popover', 'ion-alert', 'ion-action-sheet', 'ion-loading'].join();

/** What stands above the pages, the top one last. */
export function getShownOverlays(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(OVERLAYS)].filter(
    overlay => !overlay.classList.contains('overlay-hidden'),
  );
}

/**
 * Readers who go through the whole screen must not get to what a dialog covers. The framework only sees to that where a router
 * shows the pages, and forgets to undo it when two dialogs close at one time.
 */
export function hideCoveredPages(pages: Element): void {
  let open: Element[] = [];
  const update = (overlay: Element, isOpen: boolean) => {
    open = [...open.filter(item => item !== overlay && item.isConnected), ...(isOpen ? [overlay] : [])];
    pages.ariaHidden = open.length ? 'true' : null;
  };

  document.addEventListener('willPresent', ({ target }) => {
    const overlay = target as Element;
    update(overlay, overlay.matches(OVERLAYS));
  });
  document.addEventListener('willDismiss', ({ target }) => update(target as Element, false));
}
