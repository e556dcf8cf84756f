/** Elements above the pages that can be closed. Toasts aren't among them, because they disappear by themselves. */
const OVERLAYS = ['ion-modal', 'ion-popover', 'ion-alert', 'ion-action-sheet', 'ion-loading'].join();

/** The open overlays, the top one last. */
export function getShownOverlays(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(OVERLAYS)].filter(
    overlay => !overlay.classList.contains('overlay-hidden'),
  );
}

/**
 * Hides covered pages from screen readers. The framework only does that with a router, and doesn't undo it when two
 * dialogs close at the same time.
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
