import type { TranslateService } from '@ngx-translate/core';
import { decodeHTMLEntities } from './html';

type Texts = Pick<TranslateService, 'instant'>;

/**
 * An action and the name of its object, such as "Delete: notes.txt".
 *
 * @param name As the site sends it; may contain markup.
 */
export function sayAbout(action: string, name: string | null | undefined, texts: Texts): string {
  const text = decodeHTMLEntities(name ?? '').trim();

  return text ? writeFact(action, text, texts) : action;
}

/** Writes a label and its value. In templates, use `core-fact`. */
export function writeFact(label: string, value: string, texts: Texts): string {
  return `${label}${texts.instant('core.labelsep')}${value}`;
}
