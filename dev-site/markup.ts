/** Texts for people: they contain spaces or letters beyond ASCII, and are neither JSON nor an address. */
const TEXT = /^(?!\s*[{[]|https?:).*[^\x21-\x7f]/s;

/** Appends HTML to every text for people. */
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
