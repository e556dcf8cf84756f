/** What only programs read has no gaps between words. */
const TEXT = /^(?!\s*[{[]|https?:).*[^\x21-\x7f]/s;

/** Puts markup behind every text for people. */
export function addMarkup(value: unknown, markup: string): unknown {
  if (typeof value === 'string') {
    return TEXT.test(value) ? value + markup : value;
  }
  if (Array.isArray(value)) {
    return value.map(item => addMarkup(item, markup));
  }

  return value && typeof value === 'object'
    ? Object.fromEntries(Object.entries(value).map(([name, item]) => [name, addMarkup(item, markup)]))
    : value;
}
