/** Inline elements that can be in a line with plain text. */
const WORDS = `a, abbr, b, br, cite, code, del, em, i, ins, kbd, mark, nolink, q, s, small, span, strike, strong, sub,
  sup, u, var, wbr`;
const WORD_CLASSES = ['matchtext', 'multilang'];
const WORD_STYLES = ['background-color', 'color', 'font-style', 'font-weight'];

/**
 * Whether a text can be in a line with others. Everything else is shown in a box that clips its content: with styles and
 * classes, a text could cover other parts of the page.
 */
export function isOnlyWords(text: ParentNode): boolean {
  return [...text.querySelectorAll<HTMLElement>('*')].every(
    element =>
      element.matches(WORDS) &&
      [...element.classList].every(name => WORD_CLASSES.includes(name)) &&
      [...element.style].every(name => WORD_STYLES.includes(name)),
  );
}
