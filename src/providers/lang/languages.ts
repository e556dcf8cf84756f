/** Languages with a complete translation. The others of the edition show English texts, and can't be selected. */
export const COMPLETE_LANGUAGES: readonly string[] = [
  'ar',
  'bg',
  'ca',
  'cs',
  'da',
  'de',
  'de-du',
  'el',
  'en',
  'en-us',
  'es',
  'es-mx',
  'eu',
  'fa',
  'fi',
  'fr',
  'he',
  'hi',
  'hr',
  'hu',
  'id',
  'it',
  'ja',
  'km',
  'kn',
  'ko',
  'lt',
  'lv',
  'mr',
  'nl',
  'no',
  'pl',
  'pt',
  'pt-br',
  'ro',
  'ru',
  'sl',
  'sr-cr',
  'sr-lt',
  'sv',
  'tg',
  'tr',
  'uk',
  'vi',
  'zh-cn',
  'zh-tw',
];

/** Language codes of sites and of the app whose standard code is different. */
const STANDARD_CODES: Record<string, string | undefined> = {
  'de-du': 'de',
  no: 'nb',
  pt: 'pt-PT',
  'sr-cr': 'sr-Cyrl',
  'sr-lt': 'sr-Latn',
  'zh-cn': 'zh-Hans',
  'zh-tw': 'zh-Hant',
};

/** The standard code of a language, for `Intl` and the attribute `lang`. */
export function toStandardCode(language: string): string {
  return STANDARD_CODES[language] ?? language;
}

/**
 * Finds the language for a device, whose locale may contain a script and a region: "zh-Hant-HK", "nb-NO", "sr-Latn".
 *
 * @param languages Codes of the app.
 */
export function findLanguageFor(locale: string, languages: readonly string[]): string | undefined {
  const wanted = getWriting(locale);

  return (
    languages.find(language => language === locale.toLowerCase()) ??
    languages.find(language => getWriting(toStandardCode(language)) === wanted)
  );
}

function getWriting(locale: string): string {
  try {
    const { language, script } = new Intl.Locale(locale).maximize();

    // There are no texts in Nynorsk. Bokmål is closer to it than English.
    return `${/^n[on]$/.test(language) ? 'nb' : language}-${script}`;
  } catch {
    // Some devices return an invalid locale, or none.
    return locale;
  }
}
