import { escapeHTML } from './escape';
import { decodeHTML } from './html';

// Sites send names, titles and places as HTML. In form fields, and when they are sent to the site, they are plain text.

/** The tags around a text in one of several languages. */
const LANGUAGE_TAG = /(<(?:lang|span)(?: (?:class|lang)="[\w-]+")+>|<\/(?:lang|span)>)/;

/**
 * Converts a name from the site to the value of a form field. It keeps the tags around each language:
 * `decodeHTMLEntities` removes them, and saving the form would then join all languages to one name, for all users.
 */
export function toFieldText(html: string | null | undefined): string {
  return decodeHTML(html ?? '');
}

/** The reverse: converts the value of such a field to HTML, for a page that shows it before it was sent to the site. */
export function fromFieldText(text: string | null | undefined): string {
  return (text ?? '')
    .split(LANGUAGE_TAG)
    .map((part, i) => (i % 2 ? part : escapeHTML(part)))
    .join('');
}

/**
 * Decodes the names in an answer, for pages that show them as plain text: many sites send "Reading &amp; writing".
 *
 * @param html Names of the fields that pages show as HTML.
 */
export function decodeNames<T>(value: T, html: readonly string[] = []): T {
  if (typeof value === 'string') {
    return toFieldText(value) as T;
  }
  if (Array.isArray(value)) {
    return value.map(item => decodeNames(item, html)) as T;
  }

  return value && typeof value === 'object'
    ? (Object.fromEntries(
        Object.entries(value).map(([name, item]) => [
          name,
          html.includes(name) ? item : decodeNames(item, html),
        ]),
      ) as T)
    : value;
}
