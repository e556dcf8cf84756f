import { LANGUAGE_SIGN } from './languages';

/** Escapes text for HTML. */
export function escape(text: string): string {
  return text.replace(/[&<>"']/g, char => `&#${char.charCodeAt(0)};`);
}

/** Escapes a name for HTML. It may have several languages, and parts that are escaped already. */
export function escapeName(name: string): string {
  return name
    .split(LANGUAGE_SIGN)
    .map((part, i) => (i % 2 ? part : part.replace(/&(?!#?\w+;)|[<>"']/g, escape)))
    .join('');
}
