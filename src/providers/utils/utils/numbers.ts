const DECIMAL_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

/** With three digits behind it, the comma may separate thousands. */
const DECIMAL_COMMA = /^\s*[+-]?\d*,(?:\d{1,2}|\d{4,})\s*$/;

/**
 * Puts a point into a number that was typed with a comma. Keyboards of phones only have the sign of the phone's language, which
 * may not be that of the app.
 */
export function writeWithPoint(typed: string): string {
  return DECIMAL_COMMA.test(typed) ? typed.replace(',', '.') : typed;
}

/**
 * Reads a number that a user typed with the decimal separator of the language. Gives an empty text for no value, and
 * false for a bad format; when not strict, what follows the number doesn't matter.
 */
export function unformatFloat(
  value: unknown,
  strict: boolean | undefined,
  decimalSeparator: string,
): number | '' | false {
  if (value === undefined) {
    return false;
  }
  const text = String(value ?? '')
    .replace(/\s/g, '')
    .replace(decimalSeparator, '.');
  if (!text) {
    return '';
  }
  const number = parseFloat(text);

  return strict && !(DECIMAL_NUMBER.test(text) && Number.isFinite(number)) ? false : number;
}
