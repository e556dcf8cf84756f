import dayjs, { Dayjs } from 'dayjs';
import dayOfYear from 'dayjs/plugin/dayOfYear';
import duration from 'dayjs/plugin/duration';
import isoWeek from 'dayjs/plugin/isoWeek';
import relativeTime from 'dayjs/plugin/relativeTime';
import weekOfYear from 'dayjs/plugin/weekOfYear';
import weekday from 'dayjs/plugin/weekday';

/**
 * By default the library says "a day" from 22 hours and "an hour" from 45 minutes. Here a unit is only used when it is
 * complete.
 */
const RELATIVE_TIMES = {
  thresholds: [
    { l: 's', r: 44, d: 'second' },
    { l: 'm', r: 89 },
    { l: 'mm', r: 59, d: 'minute' },
    { l: 'h', r: 89 },
    { l: 'hh', r: 23, d: 'hour' },
    { l: 'd', r: 35 },
    { l: 'dd', r: 29, d: 'day' },
    { l: 'M', r: 45 },
    { l: 'MM', r: 11, d: 'month' },
    { l: 'y', r: 17 },
    { l: 'yy', d: 'year' },
  ],
};

dayjs.extend(relativeTime, RELATIVE_TIMES);
for (const plugin of [dayOfYear, duration, isoWeek, weekday, weekOfYear]) {
  dayjs.extend(plugin);
}

export { dayjs };

/** The formats of the date library for English: its built-in English data doesn't contain them. */
const ENGLISH_FORMATS: Record<string, string> = {
  LT: 'h:mm A',
  LTS: 'h:mm:ss A',
  L: 'MM/DD/YYYY',
  LL: 'MMMM D, YYYY',
  LLL: 'MMMM D, YYYY h:mm A',
  LLLL: 'dddd, MMMM D, YYYY h:mm A',
};

// Literal text first, then every token that the library doesn't know or would read as two shorter ones.
const TOKEN = /\[[^\]]*\]|LTS?|L{1,4}|D{1,4}|SSS?|GG(?:GG)?|E|e|WW|ww|X/g;

const PRINT: Record<string, (date: Dayjs) => number | string> = {
  DDDD: date => padded(date.dayOfYear(), 3),
  SS: date => padded(Math.floor(date.millisecond() / 10), 2),
  GGGG: date => date.isoWeekYear(),
  GG: date => padded(date.isoWeekYear() % 100, 2),
  E: date => date.isoWeekday(),
  e: date => date.weekday(),
  WW: date => padded(date.isoWeek(), 2),
  ww: date => padded(date.week(), 2),
  X: date => date.unix(),
};

/** Formats a timestamp of the device, in milliseconds, in the current language. */
export function formatDate(time: number, format: string): string {
  // The library would read a number in a string as a year.
  const date = dayjs(time && Number(time));
  const plainFormat = format
    .replace(TOKEN, token => (token.startsWith('L') ? getLocalizedFormat(token) : token))
    .replace(TOKEN, token => (PRINT[token] ? `[${PRINT[token](date)}]` : token));

  return date.format(plainFormat);
}

/** The format for "L", "LLL", "LTS" and the like in the current language. */
export function getLocalizedFormat(token: string): string {
  return dayjs.Ls[dayjs.locale()].formats?.[token as 'L'] ?? ENGLISH_FORMATS[token] ?? token;
}

function padded(value: number, length: number): string {
  return String(value).padStart(length, '0');
}
