import type { SiteState } from '../state';

/**
 * The start of a day on the site, in Unix seconds. Months count from 1. Days outside of the month are allowed, such as 0
 * or 32.
 */
export function beginDay({ controls }: SiteState, year: number, month: number, day: number): number {
  return Date.UTC(year, month - 1, day) / 1000 - controls.hoursAhead * 3600;
}

/** Converts a time to the site's time zone: read the result with the UTC methods of `Date`. */
export function toSiteDate({ controls }: SiteState, time: number): Date {
  return new Date((time + controls.hoursAhead * 3600) * 1000);
}
