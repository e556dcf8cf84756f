/**
 * Tags and the contents of text areas are skipped. So is an escaped backslash: a bracket after it belongs to a new line
 * of the formula. An unclosed tag goes on to the end, as in browsers.
 */
const TOKENS = /<textarea\b[^]*?(?:<\/textarea|$)|<\/?[a-z!][^>]*(?:>|$)|\\[\\()[\]]|\${2,3}/gi;

/** `\(a\)` is an inline formula, the others are separate blocks. */
const ENDS: Record<string, string | undefined> = { '\\(': '\\)', '\\[': '\\]', $$: '$$' };

/** Wraps every formula of a text in an element, so that it stays together, and no part of it is converted to a link. */
export function wrapMathInNoLink(html: string): string {
  let wrapped = '';
  let done = 0;
  let start: RegExpExecArray | undefined;
  const wrap = (from: number, to: number): void => {
    wrapped += `${html.slice(done, from)}<span class="nolink">${html.slice(from, to)}</span>`;
    done = to;
    start = undefined;
  };
  const tokens = new RegExp(TOKENS);
  let token: RegExpExecArray | null;
  while ((token = tokens.exec(html))) {
    if (!start && token[0] === '\\\\') {
      // Outside a formula, "\\" isn't a line break: the second backslash may start a formula.
      tokens.lastIndex--;
      continue;
    }
    const sign = token[0].startsWith('$$') ? '$$' : token[0];
    if (start && sign === ENDS[start[0]]) {
      wrap(start.index, token.index + sign.length);
    } else if (ENDS[sign] && (!start || start[0] === '\\(')) {
      // An unclosed formula is replaced by the next one.
      start = token;
      if (token[0] === '$$$') {
        // "$$$" is a complete formula. Otherwise all text up to the next "$$" would be treated as one.
        wrap(token.index, token.index + token[0].length);
      }
    }
  }

  return wrapped + html.slice(done);
}
