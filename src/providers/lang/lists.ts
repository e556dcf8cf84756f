import type { TranslateService } from '@ngx-translate/core';

let collator = new Intl.Collator();
let collatorLanguage = '';

/** Compares names in the order of the app's language, for `sort`. The device may use another one. */
export function compareTexts(a: string, b: string): number {
  const { lang } = document.documentElement;
  if (lang !== collatorLanguage) {
    // Created once, because long lists need thousands of comparisons.
    collator = new Intl.Collator(lang || undefined);
    collatorLanguage = lang;
  }

  return collator.compare(a, b);
}

/** Joins several names in a line. Skips empty ones. */
export function joinList(
  names: readonly (string | undefined)[],
  translate: Pick<TranslateService, 'instant'>,
): string {
  return names.filter(name => name).join(translate.instant('core.listsep'));
}
