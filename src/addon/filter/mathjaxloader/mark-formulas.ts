/**
 * Tags are passed over, with what somebody has typed into a field, and so is an escaped backslash: the bracket after it
 * belongs to a new line of the formula. A tag that never ends goes on to the end, as browsers read it.
 */
const TOKENS = /<textarea\b[^]*?(?:<\/textarea|$)|<\/?[a-z!][^>]*(?:>|$)|\\[\\()[\]]|\${2,3}/gi;

/** `\(a\)` stands in a line of text, the others on lines of their own. */
const ENDS: Record<string, string | undefined> = { '\\(': '\\)', '\\[': '\\]', $$: '$$' };

/** Marks every formula of a text, so that it stays together, and nothing in it is taken for a link. */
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
      // Outside a formula there is no new line: the second one may begin a formula.
      tokens.lastIndex--;
      continue;
    }
    const sign = token[0].startsWith('$$') ? '$$' : token[0];
    if (start && sign === ENDS[start[0]]) {
      wrap(start.index, token.index + sign.length);
    } else if (ENDS[sign] && (!start || start[0] === '\\(')) {
      // One that never ends gives way to the next.
      start = token;
      if (token[0] === '$$$') {
        // Begins and ends at once. Else all up to the next two would be taken for a formula.
        wrap(token.index, token.index + token[0].length);
      }
    }
  }

  return wrapped + html.slice(done);
}
