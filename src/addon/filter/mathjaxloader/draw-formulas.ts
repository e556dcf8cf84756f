// The library that draws formulas, loaded with the first of them.
import 'katex/contrib/mhchem';
import renderMathInElement from 'katex/contrib/auto-render';
import { loadStyleSheet } from '@providers/utils/dom/style-sheets';

const DELIMITERS = [
  { left: '$$', right: '$$', display: true },
  { left: '\\[', right: '\\]', display: true },
  { left: '\\(', right: '\\)', display: false },
];

/** Draws the formulas of a text that is on screen. What the library can't read stays as its author wrote it. */
export async function drawFormulas(container: HTMLElement): Promise<void> {
  await loadStyleSheet('assets/formulas/formulas.css');

  for (const formula of container.querySelectorAll('.nolink')) {
    if (/^\s*(?:\\[([]|\$\$)/.test(formula.textContent ?? '')) {
      // Editors put breaks between its lines, and a search marks what it finds in it.
      formula.querySelectorAll('br').forEach(lineBreak => lineBreak.replaceWith('\n'));
      formula.replaceChildren(formula.textContent ?? '');
    }
  }
  renderMathInElement(container, { delimiters: DELIMITERS, errorCallback: () => {} });
}
