/**
 * Tags are passed over, with what somebody has typed into a field, and so is an escaped backslash: the bracket after it
 * belongs to a new line of the formula.
 */
const TOKENS = /<textarea\b[^]*?<\/textarea|<\/?[a-z!][^>]*>|\\[\\()[\]]|\$\$/gi;

/** `\(a\)` stands in a line of text, the others on lines of their own. */
const ENDS: Record<string, string | undefined> = { '\\(': '\\)', '\\[': '\\]', $$: '$$' };

/** Marks every formula of a text, so that it stays together, and nothing in it is taken for a link. */
export function wrapMathInNoLink(html: string): string {
  let wrapped = '';
  let done = 0;
  let start: RegExpExecArray | undefined;
  for (const token of html.matchAll(TOKENS)) {
    if (start && token[0] === ENDS[start[0]]) {
      const end = token.index + token[0].length;
      const formula = html.slice(start.index, end);
      wrapped += `${html.slice(done, start.index)}<span class="nolink">${formula}</span>`;
      done = end;
      start = undefined;
    } else if (ENDS[token[0]] && (!start || start[0] === '\\(')) {
      // One that never ends gives way to the next.
      start = token;
    }
  }

  return wrapped + html.slice(done);
}
