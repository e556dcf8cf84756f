import { AddonCalendarTimeSpan, getEnd } from './dates';
import type { AddonCalendarEvent } from './records';

/** The unsent changes, in the format for the calendar's lists. */
export interface AddonCalendarChanges {
  /** Events that were created or changed on this device. */
  edited: AddonCalendarEvent[];
  deletedIds: readonly number[];
}

/**
 * Applies unsent changes to the site's events.
 *
 * @param isShown Whether an event from the device belongs in the list. Default: all of them.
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
    // Also for events that were changed before they were deleted.
    deleted: deletedIds.includes(event.id),
    ispast: getEnd(event) < now,
  }));

  return added.length ? shown.sort(compareTimes) : shown;
}

/** For sorting: the event that starts first, and if equal, the one that ends first. */
export function compareTimes(a: AddonCalendarTimeSpan, b: AddonCalendarTimeSpan): number {
  return a.timestart - b.timestart || getEnd(a) - getEnd(b);
}
