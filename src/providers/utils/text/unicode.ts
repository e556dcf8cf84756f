// Some site databases reject all characters from U+D800 on: emoji, but also full-width forms.
const REFUSED = /[\uD800-\uFFFF]/;
const ALL_REFUSED = /[\uD800-\uFFFF]/g;

export function hasUnicode(text: string): boolean {
  return REFUSED.test(text);
}

/** Whether any text in the data, at any depth, contains characters that a site may reject. */
export function hasUnicodeData(data: any): boolean {
  if (typeof data === 'string') {
    return hasUnicode(data);
  }

  return !!data && typeof data === 'object' && Object.values(data).some(hasUnicodeData);
}

export function stripUnicode(text: string): string {
  return text.replace(ALL_REFUSED, '');
}
