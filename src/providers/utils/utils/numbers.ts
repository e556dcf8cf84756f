const DECIMAL_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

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
