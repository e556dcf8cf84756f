import { dayjs } from '@providers/utils/time/dates';
import type { AddonCalendarEvent } from './records';

/** A day of the device's calendar. The month counts from 1. */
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

/** When an event is, in seconds. */
export type AddonCalendarTimeSpan = Pick<AddonCalendarEvent, 'timestart' | 'timeduration'>;

/** When a day of the device's calendar begins, in Unix seconds. The month after December is January of the next year. */
export function getMidnight(year: number, month: number, day: number): number {
  return new Date(year, month - 1, day).getTime() / 1000;
}

/** Gives the day that stands a number of days, and perhaps months, after another one. */
export function moveDate(
  { year, month, day }: AddonCalendarDate,
  days: number,
  months = 0,
): AddonCalendarDate {
  return getDate(getMidnight(year, month + months, day + days));
}

/** Compares two days as their order says: less than 0 when the first is the earlier one. */
export function compareDates(a: AddonCalendarDate, b: AddonCalendarDate): number {
  return a.year - b.year || a.month - b.month || a.day - b.day;
}

/** Whether an event goes on during a day. */
export function isOnDate(event: AddonCalendarTimeSpan, date: AddonCalendarDate): boolean {
  const [first, last] = [getDate(event.timestart), getDate(Math.max(event.timestart, getEnd(event) - 1))];

  return compareDates(first, date) <= 0 && compareDates(date, last) <= 0;
}

/** Unix seconds. */
export function getEnd({ timestart, timeduration }: AddonCalendarTimeSpan): number {
  return timestart + timeduration;
}
