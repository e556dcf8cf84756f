import { escapeHTML } from './escape';
import { decodeHTML } from './html';

// Sites give names, titles and places as HTML. In the fields of a form, and on their way to the site, they are plain text.

/** What stands around a text in one of several languages. */
const LANGUAGE_TAG = /(<(?:lang|span)(?: (?:class|lang)="[\w-]+")+>|<\/(?:lang|span)>)/;

/**
 * What a field of a form holds of a name that the site has given. The tags around its languages stay: `decodeHTMLEntities` drops
 * them, and whoever then changes something else writes both languages into one name, for everybody.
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
