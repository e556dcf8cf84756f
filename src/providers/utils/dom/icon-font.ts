import { loadStyleSheet } from './style-sheets';

/**
 * Loads the icon font, once. Call it before you show an element with the class "fa". Few screens have one, so the
 * start of the app doesn't load it.
 */
export function loadIconFont(): void {
  void loadStyleSheet('assets/icon-font/icon-font.css');
}
