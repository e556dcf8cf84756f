import { AddonCalendarDate, compareDates, moveDate, isOnDate, getDate } from '../../dates';
import type { AddonCalendarEvent, AddonCalendarWeek } from '../../records';

/** A day as the table shows it. */
export interface AddonCalendarShownDay extends AddonCalendarDate {
  istoday: boolean;
  ispast: boolean;
  isweekend: boolean;
  /** Whether something that takes several days ends here. */
  haslastdayofevent: boolean;
  /** The types of the events that are shown, each once. */
  calendareventtypes: string[];
  events: AddonCalendarEvent[];
  filteredEvents: AddonCalendarEvent[];
}

export interface AddonCalendarShownWeek extends Pick<AddonCalendarWeek, 'prepadding' | 'postpadding'> {
  days: AddonCalendarShownDay[];
}

/** Which day the weeks of a month begin with: 0 is Sunday. */
export function getStartingDay([first]: readonly AddonCalendarWeek[], year: number, month: number): number {
  return (new Date(year, month - 1, 1).getDay() + 7 - first.prepadding.length) % 7;
}

/**
 * Puts events on the days of a month. The site has done so too, but for another time zone perhaps, and an answer from the
 * device also has an old today.
 */
export function showWeeks(
  weeks: readonly AddonCalendarWeek[],
  year: number,
  month: number,
  events: readonly AddonCalendarEvent[],
): AddonCalendarShownWeek[] {
  const today = getDate();

  return weeks.map(week => ({
    ...week,
    days: week.days.map(({ mday, isweekend }) => {
      const date = { year, month, day: mday };
      const order = compareDates(date, today);

      return {
        ...date,
        isweekend,
        istoday: order === 0,
        ispast: order < 0,
        events: events.filter(event => isOnDate(event, date)),
        filteredEvents: [],
        calendareventtypes: [],
        haslastdayofevent: false,
      };
    }),
  }));
}

export function showEvents(day: AddonCalendarShownDay, events: AddonCalendarEvent[]): void {
  day.filteredEvents = events;
  day.calendareventtypes = [...new Set(events.map(({ formattedType }) => formattedType!))];
  const next = moveDate(day, 1);
  day.haslastdayofevent = events.some(
    event => !isOnDate({ ...event, timeduration: 0 }, day) && !isOnDate(event, next),
  );
}
