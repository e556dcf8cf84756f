import { LANGUAGE_SIGN } from './languages';

/** Makes text stand as text in the site's HTML. */
export function escape(text: string): string {
  return text.replace(/[&<>"]/g, char => `&#${char.charCodeAt(0)};`);
}

/** The same for a name. It may have several languages, and be escaped already. */
export function escapeName(name: string): string {
  return name
    .split(LANGUAGE_SIGN)
    .map((part, i) => (i % 2 ? part : part.replace(/&(?!#?\w+;)|[<>"]/g, escape)))
    .join('');
}
