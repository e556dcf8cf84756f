import { dayjs } from '@providers/utils/time/dates';
import type { AddonCalendarEvent } from './records';

/** A day of the device's calendar. The month counts from 1. */
export interface AddonCalendarDate {
  year: number;
  month: number;
  day: number;
}

/** @param time Unix seconds. */
export function getDate(time: number): AddonCalendarDate {
  const date = dayjs(time * 1000);

  return { year: date.year(), month: date.month() + 1, day: date.date() };
}

/** The days on which an event goes on, the first of them first. One that ends at midnight isn't there on the next day. */
export function getDates({
  timestart,
  timeduration,
}: Pick<AddonCalendarEvent, 'timestart' | 'timeduration'>): AddonCalendarDate[] {
  const last = dayjs(Math.max(timestart, timestart + timeduration - 1) * 1000);
  const dates: AddonCalendarDate[] = [];
  // Days have 23 to 25 hours.
  for (let day = dayjs(timestart * 1000).startOf('day'); !day.isAfter(last); day = day.add(1, 'day')) {
    dates.push(getDate(day.unix()));
  }

  return dates;
}

/** When a day of the device's calendar begins, in Unix seconds. The month after December is January of the next year. */
export function getMidnight(year: number, month: number, day: number): number {
  return new Date(year, month - 1, day).getTime() / 1000;
}
