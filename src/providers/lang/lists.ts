import type { TranslateService } from '@ngx-translate/core';

let collator = new Intl.Collator();
let collatorLanguage = '';

/** Puts names in the order of the app's language, for `sort`. The device may speak another one. */
export function compareTexts(a: string, b: string): number {
  const { lang } = document.documentElement;
  if (lang !== collatorLanguage) {
    // Made once: long lists are compared thousands of times.
    collator = new Intl.Collator(lang || undefined);
    collatorLanguage = lang;
  }

  return collator.compare(a, b);
}

/** Writes several names in a line. What is empty is left out. */
export function joinList(
  names: readonly (string | undefined)[],
  translate: Pick<TranslateService, 'instant'>,
): string {
  return names.filter(name => name).join(translate.instant('core.listsep'));
}
