import { CoreConstants } from '@constants';
import { writeCount } from '../text/numbers';
import { dayjs } from './dates';

/** In seconds, with the key of the text for a number of them. */
const UNITS: [size: number, key: string][] = [
  [CoreConstants.SECONDS_YEAR, 'core.years'],
  [CoreConstants.SECONDS_DAY, 'core.days'],
  [CoreConstants.SECONDS_HOUR, 'core.hours'],
  [CoreConstants.SECONDS_MINUTE, 'core.mins'],
  [1, 'core.secs'],
];

/** The largest unit and the next one, as in "1 hour 5 mins". `translate` returns the translated texts. */
export function formatTime(
  seconds: number,
  translate: (key: string, values?: { $a: number | string }) => string,
): string {
  let rest = Math.round(Math.abs(seconds));
  const parts = UNITS.map(([size, key]) => {
    const count = Math.floor(rest / size);
    rest -= count * size;

    return count > 0 ? writeCount(count, key, translate) : '';
  });
  const first = parts.findIndex(part => part);

  return first < 0 ? translate('core.now') : joinAmounts(parts.slice(first, first + 2).filter(part => part));
}

/** Some languages have an "and" between the parts, others not even a space. */
function joinAmounts(parts: string[]): string {
  const { lang } = document.documentElement;

  return new Intl.ListFormat(lang || 'en', { type: 'unit', style: 'narrow' }).format(parts);
}

/** A duration in the current language, with at most `precision` units. Seconds are left out. */
export function formatDuration(seconds: number, precision?: number): string {
  const duration = dayjs.duration(seconds, 'seconds');
  const amounts = (['years', 'months', 'days', 'hours', 'minutes'] as const)
    .map(unit => [duration[unit](), unit] as const)
    .filter(([count]) => count > 0)
    .slice(0, precision || 5)
    .map(([count, unit]) => dayjs.duration(count, unit).humanize());

  return joinAmounts(amounts);
}
