import { CoreConstants } from '@constants';
import { dayjs } from './dates';

/** In seconds, with the key of the text for so many of them. */
const UNITS: [size: number, key: string][] = [
  [CoreConstants.SECONDS_YEAR, 'core.years'],
  [CoreConstants.SECONDS_DAY, 'core.days'],
  [CoreConstants.SECONDS_HOUR, 'core.hours'],
  [CoreConstants.SECONDS_MINUTE, 'core.mins'],
  [1, 'core.secs'],
];

/** The largest unit and the next one, as in "1 hour 5 mins". Takes the lookup of translated texts. */
export function formatTime(
  seconds: number,
  translate: (key: string, values?: { $a: number }) => string,
): string {
  let rest = Math.abs(seconds);
  const parts = UNITS.map(([size, key]) => {
    const count = size > 1 ? Math.floor(rest / size) : rest;
    rest -= count * size;

    if (count <= 0) {
      return '';
    }
    const text = translate(key, { $a: count });

    // A site that has a word of its own for the unit gives only that.
    return text.includes(String(count)) ? text : `${count} ${text}`;
  });
  const first = parts.findIndex(part => part);

  return first < 0 ? translate('core.now') : parts.slice(first, first + 2).join(' ');
}

/** In the words of the current language, with so many units at most. Seconds are not told. */
export function formatDuration(seconds: number, precision?: number): string {
  const duration = dayjs.duration(seconds, 'seconds');

  return (['years', 'months', 'days', 'hours', 'minutes'] as const)
    .map(unit => [duration[unit](), unit] as const)
    .filter(([count]) => count > 0)
    .slice(0, precision || 5)
    .map(([count, unit]) => dayjs.duration(count, unit).humanize())
    .join(' ');
}
