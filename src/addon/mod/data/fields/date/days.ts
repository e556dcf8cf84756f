import { formatDate } from '@providers/utils/time/dates';
import type { AddonModDataContent } from '../../site-functions';

/**
 * Returns the time of an entry, in milliseconds. If it is 0, returns 1, because the functions that format dates take 0 for the
 * current time.
 */
export function readTime({ content }: AddonModDataContent): number {
  return Number(content) * 1000 || 1;
}

/** Returns the value for a date field of the browser, such as "2026-03-01". Empty if the entry has no date. */
export function readDay(content?: AddonModDataContent): string {
  return content?.content ? writeDay(readTime(content)) : '';
}

export function writeDay(time: number): string {
  return formatDate(time, 'YYYY-MM-DD');
}
