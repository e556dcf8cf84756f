import { stripUnicode } from '../utils/text/unicode';

/** Parameters that the site takes as "true" and "false". Every other yes or no is "1" or "0". */
const WORD_SETTINGS = ['orvanewssettingfilter', 'orvanewssettingfileurl'];

/** Halves of characters, as cutting a text leaves them. No request can carry one, so the text would never get through. */
const HALF_CHARACTERS = /\p{Surrogate}/gu;

/**
 * Turns every value into the text that the site takes. Missing values are left out; in a list the later elements move
 * up.
 *
 * @param cleanUnicode Whether characters that the site cannot store are removed.
 * @returns The same shape with texts, or null when a text had nothing but such characters.
 */
export function convertValuesToString(data: object, cleanUnicode = false): any {
  const entries: [string, unknown][] = [];

  for (const [name, value] of Object.entries(data)) {
    const converted = convertValue(name, value, cleanUnicode);
    if (converted === null) {
      return null;
    }
    if (converted !== undefined) {
      entries.push([name, converted]);
    }
  }

  return Array.isArray(data) ? entries.map(([, value]) => value) : Object.fromEntries(entries);
}

function convertValue(name: string, value: unknown, cleanUnicode: boolean): unknown {
  switch (typeof value) {
    case 'string':
      return cleanUnicode ? strip(value) : value.replace(HALF_CHARACTERS, '\ufffd');
    case 'number':
      return String(value);
    case 'boolean':
      return WORD_SETTINGS.includes(name) ? String(value) : String(Number(value));
    case 'object':
      return value ? convertValuesToString(value, cleanUnicode) : undefined;
    default:
      return undefined;
  }
}

function strip(text: string): string | null {
  const stripped = stripUnicode(text);

  return stripped !== text && !stripped.trim() ? null : stripped;
}
