import { loadStyleSheet } from './style-sheets';

/**
 * Loads the icon font, once. Call it before you show an element with the class "fa". Few pages have one, so the font
 * isn't loaded at the start of the app.
 */
export function loadIconFont(): void {
  void loadStyleSheet('assets/icon-font/icon-font.css');
}
