import { decodeHTMLEntities } from './html';

/**
 * Names what is done together with what it is done to, such as "Delete: notes.txt".
 *
 * @param name As the site gives it, maybe with markup.
 */
export function sayAbout(action: string, name: string | null | undefined): string {
  const text = decodeHTMLEntities(name ?? '').trim();

  return text ? `${action}: ${text}` : action;
}
