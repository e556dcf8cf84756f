import { pluralForms } from './plural-forms.mjs';

/** A Thursday with a different number for each part. Its hour shows whether the language writes a leading zero. */
const SAMPLE = new Date(Date.UTC(2026, 2, 5, 8, 4));
const MONTHS = Array.from({ length: 12 }, (_, month) => new Date(Date.UTC(2026, month, 5)));
/** Sunday is the first. */
const WEEKDAYS = Array.from({ length: 7 }, (_, day) => new Date(Date.UTC(2026, 2, 1 + day)));
const HALF_DAYS = [8, 20].map(hour => new Date(Date.UTC(2026, 2, 5, hour)));

const LONG = { day: 'numeric', month: 'long', year: 'numeric' };
const SHORT = { ...LONG, month: 'short' };
const TIME = { timeStyle: 'short' };

const UNITS = ['second', 'minute', 'hour', 'day', 'month', 'year'];

/** "%" tokens with the tokens of the date library. */
const DISPLAY_TOKENS = { '%B': 'MMMM', '%d': 'D', '%Y': 'YYYY' };

/**
 * The formats and words for dates in a language. They are generated here because browsers don't support every language.
 *
 * @param code A standard code.
 */
export function dateTexts(code) {
  // For "en", `Intl` writes 4 January as 1/4, as in the United States. Only "en-us" does that here.
  const language = code === 'en' ? 'en-GB' : code;
  const locale = new Intl.Locale(language);
  const write = options => writeFormat(language, options);
  const time = write(TIME);
  const time24 = time.includes('%p') ? write({ hour: 'numeric', minute: '2-digit', hourCycle: 'h23' }) : time;
  const withTime = date => joinTime(language, date, time);

  return {
    'core.decsep': findPart(new Intl.NumberFormat(plain(language)).formatToParts(1.5), 'decimal'),
    'core.thisdirection': (locale.getTextInfo?.() ?? locale.textInfo).direction,

    'core.dfdaymonthyear': write(LONG).replace(/%\w|\p{L}+/gu, part => DISPLAY_TOKENS[part] ?? `[${part}]`),
    'core.strftimedate': write(LONG),
    'core.strftimedatefullshort': write(SHORT),
    'core.strftimedateshort': write({ day: 'numeric', month: 'long' }),
    'core.strftimedatetime': withTime(write(LONG)),
    'core.strftimedatetimeshort': withTime(write({ dateStyle: 'short' })),
    'core.strftimedaydate': write({ ...LONG, weekday: 'long' }),
    'core.strftimedaydatetime': withTime(write({ ...LONG, weekday: 'long' })),
    'core.strftimedayshort': write({ day: 'numeric', month: 'long', weekday: 'long' }),
    'core.strftimedaytime': withTime('%a'),
    'core.strftimemonthyear': write({ month: 'long', year: 'numeric' }),
    'core.strftimerecent': withTime(write({ day: 'numeric', month: 'short' })),
    'core.strftimerecentfull': withTime(write({ ...SHORT, weekday: 'short' })),
    'core.strftimetime': time,
    'core.strftimetime24': time24,

    ...wordsOfDates(language),
    ...spansOfTime(language),
  };
}

/** The names of months and weekdays, each kind as one text with commas. */
function wordsOfDates(language) {
  const list = (dates, type, options) =>
    dates.map(date => findPart(partsOf(language, options, date), type)).join();
  const months = list(MONTHS, 'month', LONG);
  // Some languages write numbers in short dates, or have no short names at all.
  const shortMonths = [SHORT, { month: 'short' }].map(options => list(MONTHS, 'month', options));
  const locale = new Intl.Locale(language);
  const { firstDay, minimalDays } = locale.getWeekInfo?.() ?? locale.weekInfo;

  return {
    'core.dates.months': months,
    'core.dates.monthsalone': list(MONTHS, 'month', { month: 'long', year: 'numeric' }),
    'core.dates.monthsshort': shortMonths.find(names => !/^\d+,/.test(names)) ?? months,
    'core.dates.weekdays': list(WEEKDAYS, 'weekday', { day: 'numeric', month: 'long', weekday: 'long' }),
    'core.dates.weekdaysshort': list(WEEKDAYS, 'weekday', { ...SHORT, weekday: 'short' }),
    'core.dates.halfdays': list(HALF_DAYS, 'dayPeriod', { hour: 'numeric', hour12: true }),
    'core.dates.numeric': writeFormat(language, { day: '2-digit', month: '2-digit', year: 'numeric' }),
    'core.dates.timewithseconds': writeFormat(language, { timeStyle: 'medium' }),
    // The first day of the week, where Sunday is 0, and the day of January that is always in the first week.
    'core.dates.week': `${firstDay % 7},${minimalDays}`,
  };
}

/** "2 days ago", "in 2 days" and "2 days", with all plural forms. */
function spansOfTime(language) {
  const relative = new Intl.RelativeTimeFormat(plain(language));
  const forms = Object.entries(pluralForms(language));
  const write = getParts =>
    Object.fromEntries(forms.map(([form, number]) => [form, writeGap(getParts(number))]));

  return Object.fromEntries(
    UNITS.flatMap(unit => {
      const duration = new Intl.NumberFormat(plain(language), { style: 'unit', unit, unitDisplay: 'long' });

      return [
        [`core.ago.${unit}`, write(number => relative.formatToParts(-number, unit))],
        [`core.ahead.${unit}`, write(number => relative.formatToParts(number, unit))],
        [`core.duration.${unit}`, write(number => duration.formatToParts(number))],
      ];
    }),
  );
}

function writeGap(parts) {
  return (
    parts
      .filter(({ type }) => type !== 'decimal' && type !== 'fraction')
      .map(({ type, value }) => (type === 'integer' ? '{{$a}}' : value))
      .join('')
      // Hebrew has words for 1 and 2, and `Intl` adds the number after them.
      .replace(' ({{$a}})', '')
  );
}

/** Puts the time after the date, or before it, as the language does. */
function joinTime(language, date, time) {
  const sample = writeFormat(language, { dateStyle: 'medium', ...TIME });

  return sample
    .replace(writeFormat(language, { dateStyle: 'medium' }), () => date)
    .replace(writeFormat(language, TIME), () => time);
}

/** Returns a format with "%" tokens, as sites use them. */
function writeFormat(language, options) {
  const parts = partsOf(language, options, SAMPLE);
  const isHalfDay = parts.some(({ type }) => type === 'dayPeriod');
  const tokens = {
    weekday: () => (options.weekday === 'long' ? '%A' : '%a'),
    day: day => (day === '05' ? '%0d' : '%d'),
    month: name => ({ 3: '%-m', '03': '%m' })[name] ?? (options.month === 'long' ? '%B' : '%b'),
    year: year => (year === '26' ? '%y' : '%Y'),
    hour: hour => (isHalfDay ? '%I' : hour === '8' ? '%k' : '%H'),
    minute: () => '%M',
    second: () => '%S',
    dayPeriod: () => '%p',
    literal: text => text,
  };

  return (
    parts
      .map(({ type, value }) => tokens[type](value))
      .join('')
      .replace(/[\u00A0\u202F]/g, ' ')
      // "PM" and its hour must stand on the same line. In Korean, it stands before the hour.
      .replace(/(?<=%[MS]) (?=%p)|(?<=%p) (?=%I)/, '\u00A0')
  );
}

function partsOf(language, options, date) {
  const parts = new Intl.DateTimeFormat(plain(language), { timeZone: 'UTC', ...options }).formatToParts(date);
  const month = parts.findIndex(({ type }) => type === 'month');
  const next = parts[month + 1];
  if (month >= 0 && next?.value.startsWith('月')) {
    // The sign is part of the month's name: a month can't be called "3".
    parts[month].value += '月';
    next.value = next.value.slice(1);
  }

  return parts;
}

function findPart(parts, type) {
  return parts.find(part => part.type === type).value;
}

/** The language code with the calendar and the digits that the app uses. */
function plain(language) {
  return `${language}-u-ca-gregory-nu-latn`;
}
