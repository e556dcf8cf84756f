import { roundToDecimals } from './plain';

const UNITS = ['core.sizeb', 'core.sizekb', 'core.sizemb', 'core.sizegb'];

/** Returns a translated text with the value of its placeholder. */
type Translate = (key: string, values?: { $a: number | string }) => string;

/** A size with its unit, written for the user's language. */
export function bytesToSize(bytes: number, precision: number, translate: Translate): string {
  let size = bytes;
  let unit = 0;
  while (roundToDecimals(size, precision) >= 1024 && unit < UNITS.length - 1) {
    size /= 1024;
    unit++;
  }

  return writeCount(writeNumber(roundToDecimals(size, precision), translate), UNITS[unit], translate);
}

/**
 * A number of things, as in "3 days". If the language has one word for the whole, such as "two days" in Arabic, only that
 * is returned.
 */
export function writeCount(count: number | string, key: string, translate: Translate): string {
  const text = translate(key, { $a: count });

  // Arabic has a single word for "two days", without a number.
  return text.includes(String(count)) || translate(key, { $a: 99 }).includes('99')
    ? text
    : `${count} ${text}`;
}

/** Writes a number with the decimal separator of the user's language. */
export function writeNumber(value: number, translate: Translate): string {
  return String(value).replace('.', () => translate('core.decsep'));
}
