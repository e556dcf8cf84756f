/** What can stand above the pages and be closed. Toasts can't: they go by themselves. */
const OVERLAYS = ['ion-modal', 'ion-popover', 'ion-alert', 'ion-action-sheet', 'ion-loading'].join();

/** What stands above the pages, the top one last. */
export function getShownOverlays(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(OVERLAYS)].filter(
    overlay => !overlay.classList.contains('overlay-hidden'),
  );
}
