import { dayjs } from '@providers/utils/time/dates';
import type { AddonCalendarEvent } from './records';

/** A day in the device's time zone. Months start at 1. */
export interface AddonCalendarDate {
  year: number;
  month: number;
  day: number;
}

/** @param time Unix seconds, now by default. */
export function getDate(time = Date.now() / 1000): AddonCalendarDate {
  const date = dayjs(time * 1000);

  return { year: date.year(), month: date.month() + 1, day: date.date() };
}

/** The time of an event, in seconds. */
export type AddonCalendarTimeSpan = Pick<AddonCalendarEvent, 'timestart' | 'timeduration'>;

/** The start of a day in the device's time zone, in Unix seconds. Month 13 means January of the next year. */
export function getMidnight(year: number, month: number, day: number): number {
  return new Date(year, month - 1, day).getTime() / 1000;
}

/** Returns the date a number of days, and optionally months, after another one. */
export function moveDate(
  { year, month, day }: AddonCalendarDate,
  days: number,
  months = 0,
): AddonCalendarDate {
  return getDate(getMidnight(year, month + months, day + days));
}

/** Compares two dates, for sorting: negative if the first one is earlier. */
export function compareDates(a: AddonCalendarDate, b: AddonCalendarDate): number {
  return a.year - b.year || a.month - b.month || a.day - b.day;
}

/** Whether an event takes place on a day, at least in part. */
export function isOnDate(event: AddonCalendarTimeSpan, date: AddonCalendarDate): boolean {
  const [first, last] = [getDate(event.timestart), getDate(Math.max(event.timestart, getEnd(event) - 1))];

  return compareDates(first, date) <= 0 && compareDates(date, last) <= 0;
}

/** Unix seconds. */
export function getEnd({ timestart, timeduration }: AddonCalendarTimeSpan): number {
  return timestart + timeduration;
}
