import { CoreConstants } from '@constants';
import { dayjs } from './dates';

/** In seconds, with the key of the unit's name. */
const UNITS: [size: number, key: string][] = [
  [CoreConstants.SECONDS_YEAR, 'core.year'],
  [CoreConstants.SECONDS_DAY, 'core.day'],
  [CoreConstants.SECONDS_HOUR, 'core.hour'],
  [CoreConstants.SECONDS_MINUTE, 'core.min'],
  [1, 'core.sec'],
];

/** The largest unit and the next one, as in "1 hour 5 mins". Takes the lookup of translated texts. */
export function formatTime(seconds: number, translate: (key: string) => string): string {
  let rest = Math.abs(seconds);
  const parts = UNITS.map(([size, key]) => {
    const count = size > 1 ? Math.floor(rest / size) : rest;
    rest -= count * size;

    return count > 0 ? `${count} ${translate(count === 1 ? key : `${key}s`)}` : '';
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
