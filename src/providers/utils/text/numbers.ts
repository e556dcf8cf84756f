import { roundToDecimals } from './plain';

const UNITS = ['core.sizeb', 'core.sizekb', 'core.sizemb', 'core.sizegb'];

/** A size with its unit, written for the user's language. Takes the lookup of translated texts. */
export function bytesToSize(bytes: number, precision: number, translate: (key: string) => string): string {
  let size = bytes;
  let unit = 0;
  while (roundToDecimals(size, precision) >= 1024 && unit < UNITS.length - 1) {
    size /= 1024;
    unit++;
  }

  return `${writeNumber(roundToDecimals(size, precision), translate)} ${translate(UNITS[unit])}`;
}

/** Writes a number with the decimal separator of the user's language. */
export function writeNumber(value: number, translate: (key: string) => string): string {
  return String(value).replace('.', () => translate('core.decsep'));
}
