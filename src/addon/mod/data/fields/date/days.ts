import { formatDate } from '@providers/utils/time/dates';
import type { AddonModDataContent } from '../../site-functions';

/**
 * The moment that an entry holds, in milliseconds. The very first one of all is moved by one, since 0 stands for now where
 * dates are written.
 */
export function readTime({ content }: AddonModDataContent): number {
  return Number(content) * 1000 || 1;
}

/** As date fields of the browser have it: "2026-03-01", on the device's calendar. Empty for an entry without a date. */
export function readDay(content?: AddonModDataContent): string {
  return content?.content ? writeDay(readTime(content)) : '';
}

export function writeDay(time: number): string {
  return formatDate(time, 'YYYY-MM-DD');
}
