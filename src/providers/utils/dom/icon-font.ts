const STYLES = 'assets/icon-font/icon-font.css';

/**
 * Loads the icon font, once. Whoever puts an element with the class "fa" on screen calls it: few screens do, so that
 * the start of the app doesn't wait for it.
 */
export function loadIconFont(): void {
  if (!document.head.querySelector(`link[href="${STYLES}"]`)) {
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.href = STYLES;
    document.head.append(link);
  }
}
