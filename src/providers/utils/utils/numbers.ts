const DECIMAL_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

/** The zeros of the Arabic, Persian, Devanagari, Kannada and Khmer digits, which phones write in those languages. */
const ZEROS = [0x660, 0x6f0, 0x966, 0xce6, 0x17e0];

/** With three digits behind it, the comma may separate thousands. */
const DECIMAL_COMMA = /^\s*[+-]?\d*,(?:\d{1,2}|\d{4,})\s*$/;

/**
 * Puts a point into a number that was typed with a comma. Keyboards of phones only have the sign of the phone's language, which
 * may not be that of the app.
 */
export function writeWithPoint(typed: string): string {
  const text = writeDigits(typed);

  return DECIMAL_COMMA.test(text) ? text.replace(',', '.') : text;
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
  const text = writeDigits(String(value ?? ''))
    .replace(/\s/g, '')
    .replace(decimalSeparator, '.');
  if (!text) {
    return '';
  }
  const number = parseFloat(text);

  return strict && !(DECIMAL_NUMBER.test(text) && Number.isFinite(number)) ? false : number;
}

/** Writes a number with the digits that are read as such, whatever the keyboard has. */
function writeDigits(typed: string): string {
  return typed.replaceAll('٫', '.').replace(/\p{Nd}/gu, digit => {
    const code = digit.codePointAt(0)!;
    const zero = ZEROS.find(one => code >= one && code < one + 10);

    return zero ? String(code - zero) : digit;
  });
}
