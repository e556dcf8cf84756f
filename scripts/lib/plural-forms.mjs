/** Numbers for every plural form. The last one is for forms that are only used for fractions. */
const NUMBERS = [...Array.from({ length: 201 }, (_, number) => number), 1.5];

/**
 * The plural forms of a language, each with a number that uses it.
 *
 * @param language A standard code.
 */
export function pluralForms(language) {
  const rules = new Intl.PluralRules(language);
  const forms = {};
  for (const number of NUMBERS) {
    const form = rules.select(number);
    // Some languages have forms only for fractions. The app doesn't need them, except for "other".
    if (Number.isInteger(number) || form === 'other') {
      forms[form] ??= number;
    }
  }

  return forms;
}
