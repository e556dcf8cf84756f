/** Enough for every form that a language has. The last is for those that only have one for fractions. */
const NUMBERS = [...Array.from({ length: 201 }, (_, number) => number), 1.5];

/**
 * The forms that a language has for numbers, each with a number that takes it.
 *
 * @param language A standard code.
 */
export function pluralForms(language) {
  const rules = new Intl.PluralRules(language);
  const forms = {};
  for (const number of NUMBERS) {
    const form = rules.select(number);
    // Fractions have forms of their own in some languages, which no text of the app needs, except for "other".
    if (Number.isInteger(number) || form === 'other') {
      forms[form] ??= number;
    }
  }

  return forms;
}
