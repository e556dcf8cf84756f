import { roundToDecimals } from './plain';

const UNITS = ['core.sizeb', 'core.sizekb', 'core.sizemb', 'core.sizegb'];

/** Looks up a text, with what comes into its gap. */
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

/** So many of something, as in "3 days". A site that has a word of its own for it gives only that. */
export function writeCount(count: number | string, key: string, translate: Translate): string {
  const text = translate(key, { $a: count });

  // Arabic has one word for "two days", which says it all.
  return text.includes(String(count)) || translate(key, { $a: 99 }).includes('99')
    ? text
    : `${count} ${text}`;
}

/** Writes a number with the decimal separator of the user's language. */
export function writeNumber(value: number, translate: Translate): string {
  return String(value).replace('.', () => translate('core.decsep'));
}
