import { AddonCalendarTimeSpan, getEnd } from './dates';
import type { AddonCalendarEvent } from './records';

/** What waits on the device, as the lists of the calendar need it. */
export interface AddonCalendarChanges {
  /** The events that were made or changed here. */
  edited: AddonCalendarEvent[];
  deletedIds: readonly number[];
}

/**
 * Puts what was done on the device in the place of what the site knows.
 *
 * @param isShown Whether an event of the device belongs into the list. All of them by default.
 */
export function applyChanges(
  events: readonly AddonCalendarEvent[],
  { edited, deletedIds }: AddonCalendarChanges,
  isShown: (event: AddonCalendarEvent) => boolean = () => true,
): AddonCalendarEvent[] {
  const editedIds = edited.map(({ id }) => id);
  const added = edited.filter(isShown);
  const now = Date.now() / 1000;
  const shown = [...events.filter(({ id }) => !editedIds.includes(id)), ...added].map(event => ({
    ...event,
    // Also what was changed before it was deleted.
    deleted: deletedIds.includes(event.id),
    ispast: getEnd(event) < now,
  }));

  return added.length ? shown.sort(compareTimes) : shown;
}

/** For `sort`: what begins first, and of that what is over first. */
export function compareTimes(a: AddonCalendarTimeSpan, b: AddonCalendarTimeSpan): number {
  return a.timestart - b.timestart || getEnd(a) - getEnd(b);
}
