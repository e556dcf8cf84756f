/** Codes that aren't countries of residence: parts of countries, unions, test codes. */
const NO_COUNTRIES = new Set('AC CP CQ DG EA EU EZ IC QO TA UN XA XB ZZ'.split(' '));

const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

/** The names of all countries in a language, by the keys that the app uses. */
export function countryTexts(language) {
  const names = new Intl.DisplayNames([language], { type: 'region', fallback: 'none' });

  return Object.fromEntries(
    LETTERS.flatMap(first => LETTERS.map(second => first + second))
      .filter(code => !NO_COUNTRIES.has(code) && !isOutdated(code) && names.of(code))
      .map(code => [`assets.countries.${code}`, names.of(code)]),
  );
}

function isOutdated(code) {
  return new Intl.Locale(`und-${code}`).region !== code;
}
