import type { TranslateService } from '@ngx-translate/core';
import { escapeHTML } from './escape';

/**
 * A text of the app, and what stands in it: names, titles, addresses, whatever people or sites have written. Values are
 * plain texts, and shown as they are written.
 */
export interface CoreTextWithValues {
  key: string;
  values?: Record<string, unknown>;
}

/** HTML in the place of a plain text, such as the words of a site. It is cleaned with the text that it stands in. */
export class CoreHtmlValue {
  constructor(readonly html: string) {}
}

/** Gives HTML, in which no value has markup of its own. */
export function fillText(
  translate: Pick<TranslateService, 'instant'>,
  { key, values }: CoreTextWithValues,
): string {
  return translate.instant(key, values && escapeValues(values));
}

function escapeValues(values: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, toHtml(value)]));
}

function toHtml(value: unknown): unknown {
  if (value instanceof CoreHtmlValue) {
    return value.html;
  }

  return value && typeof value === 'object'
    ? escapeValues(value as Record<string, unknown>)
    : escapeHTML(value);
}
