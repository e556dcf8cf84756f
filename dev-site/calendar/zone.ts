import type { SiteState } from '../state';

/** When a day begins on the site, in Unix seconds. Months count from 1, and days outside of them lead on. */
export function beginDay({ controls }: SiteState, year: number, month: number, day: number): number {
  return Date.UTC(year, month - 1, day) / 1000 - controls.hoursAhead * 3600;
}

/** A moment in the site's calendar: its parts are those for UTC. */
export function toSiteDate({ controls }: SiteState, time: number): Date {
  return new Date((time + controls.hoursAhead * 3600) * 1000);
}
