import type { AddonBadgesBadgeRecord } from './site-functions';

/** @param now Unix seconds. */
export function hasExpired({ dateexpire }: AddonBadgesBadgeRecord, now: number): boolean {
  return !!dateexpire && now >= dateexpire;
}
