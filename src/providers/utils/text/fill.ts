import type { TranslateService } from '@ngx-translate/core';
import { escapeHTML } from './escape';

/**
 * A text of the app with values for its placeholders: names, titles, addresses or anything that users or sites have
 * written. Values are plain text and shown as they are.
 */
export interface CoreTextWithValues {
  key: string;
  values?: Record<string, unknown>;
}

/** HTML instead of plain text, such as a message from the site. It is cleaned together with the text around it. */
export class CoreHtmlValue {
  constructor(readonly html: string) {}
}

/** Returns HTML. Markup in the values is escaped. */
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
