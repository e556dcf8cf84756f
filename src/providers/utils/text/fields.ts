import { escapeHTML } from './escape';
import { decodeHTML } from './html';

// Sites give names, titles and places as HTML. In the fields of a form, and on their way to the site, they are plain text.

/** What stands around a text in one of several languages. */
const LANGUAGE_TAG = /(<(?:lang|span)(?: (?:class|lang)="[\w-]+")+>|<\/(?:lang|span)>)/;

/**
 * Turns a name from the site into the value of a form field. It keeps the tags around each language: `decodeHTMLEntities` drops
 * them, and saving the form would then join both languages to one name, for everybody.
 */
export function toFieldText(html: string | null | undefined): string {
  return decodeHTML(html ?? '');
}

/** The way back: the HTML of what stands in such a field, for a screen that shows it before the site has it. */
export function fromFieldText(text: string | null | undefined): string {
  return (text ?? '')
    .split(LANGUAGE_TAG)
    .map((part, i) => (i % 2 ? part : escapeHTML(part)))
    .join('');
}
