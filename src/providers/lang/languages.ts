/** Languages that the whole app speaks. The others of the edition show English texts, and are offered nowhere. */
export const COMPLETE_LANGUAGES: readonly string[] = ['en', 'tr'];

/** Codes of sites and of the app that mean something else in the standard, or less. */
const STANDARD_CODES: Record<string, string | undefined> = {
  'de-du': 'de',
  no: 'nb',
  pt: 'pt-PT',
  'sr-cr': 'sr-Cyrl',
  'sr-lt': 'sr-Latn',
  'zh-cn': 'zh-Hans',
  'zh-tw': 'zh-Hant',
};

/** How browsers and readers know a language: for `Intl` and the attribute `lang`. */
export function toStandardCode(language: string): string {
  return STANDARD_CODES[language] ?? language;
}
