import { loadStyleSheet } from './style-sheets';

/**
 * Loads the icon font, once. Whoever puts an element with the class "fa" on screen calls it: few screens do, so that
 * the start of the app doesn't wait for it.
 */
export function loadIconFont(): void {
  void loadStyleSheet('assets/icon-font/icon-font.css');
}
