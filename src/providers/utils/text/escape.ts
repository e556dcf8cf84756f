const HTML_REFERENCES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#039;',
};

/** A value that isn't a string is converted to one, and not escaped. */
export function escapeHTML(text: unknown): string {
  if (typeof text !== 'string') {
    return text === undefined || text === null || Number.isNaN(text) ? '' : String(text);
  }

  return text.replace(/[&<>"']/g, character => HTML_REFERENCES[character]);
}

/** Escapes a text, except for its first numeric character reference. */
export function escapeButFirstReference(text: string | undefined): string {
  return escapeHTML(text || '').replace(/&amp;(#(?:\d+|x[\da-f]+);)/i, '&$1');
}

export function escapeForRegex(text: unknown): string {
  return typeof text === 'string' ? text.replace(/[-[\]{}()*+?.,\\^$|#\s]/g, '\\$&') : '';
}

/** Reserved characters stay escaped. A malformed address is returned unchanged. */
export function decodeURISafely(uri: string): string {
  return orUnchanged(decodeURI, uri);
}

export function decodeURIComponentSafely(text: string): string {
  return orUnchanged(decodeURIComponent, text);
}

function orUnchanged(decode: (text: string) => string, text: string): string {
  try {
    return decode(text);
  } catch {
    return text;
  }
}
