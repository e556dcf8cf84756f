import type { TranslateService } from '@ngx-translate/core';
import { decodeHTMLEntities } from './html';

type Texts = Pick<TranslateService, 'instant'>;

/**
 * Names what is done together with what it is done to, such as "Delete: notes.txt".
 *
 * @param name As the site gives it, maybe with markup.
 */
export function sayAbout(action: string, name: string | null | undefined, texts: Texts): string {
  const text = decodeHTMLEntities(name ?? '').trim();

  return text ? writeFact(action, text, texts) : action;
}

/** Writes a label and what it says. In templates, `core-fact` does that. */
export function writeFact(label: string, value: string, texts: Texts): string {
  return `${label}${texts.instant('core.labelsep')}${value}`;
}
