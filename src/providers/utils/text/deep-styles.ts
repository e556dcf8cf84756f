import { parseInert } from './html';

/** Browsers crash, together with the whole app, if thousands of rules are nested. */
const DEEPEST = 30;
const PARTS =
  /\\[^]|\/\*[^]*?(?:\*\/|$)|"(?:\\[^]|[^"\\\n])*"?|'(?:\\[^]|[^'\\\n])*'?|(?<![\w-])url\(\s*(?!["'\s])(?:\\[^]|[^)\\])*\)?|[()[\]{}]/gi;
const ENDS: Record<string, string | undefined> = { '(': ')', '[': ']', '{': '}' };

/**
 * Removes style sheets with deeply nested rules from a text. Call it before any document parses the text, even one that
 * isn't shown.
 */
export function dropDeepStyles(html: string): string {
  if (!/<style/i.test(html)) {
    return html;
  }
  const template = parseInert(html);
  const sheets = [...template.content.querySelectorAll('style')];
  const deep = sheets.filter(({ textContent }) => isTooDeep(textContent ?? ''));
  deep.forEach(sheet => sheet.remove());

  return deep.length ? template.innerHTML : html;
}

export function isTooDeep(css: string): boolean {
  const open: (string | undefined)[] = [];
  for (const [part] of css.matchAll(PARTS)) {
    if (part in ENDS) {
      open.push(ENDS[part]);
    } else if (part === open.at(-1)) {
      open.pop();
    }
    if (open.length > DEEPEST) {
      return true;
    }
  }

  return false;
}
