import type {
  AddonCalendarMonthAnswer,
  AddonCalendarSiteEvent,
  AddonCalendarUpcomingAnswer,
  AddonCalendarWeek as AddonCalendarSiteWeek,
} from './site-functions';

/** An event as screens show it: of the site, or made or changed on the device. */
export interface AddonCalendarEvent extends AddonCalendarSiteEvent {
  // `formatEvent` of the helper adds these.
  /** Activities count as "course". */
  formattedType?: string;
  eventIcon?: string;
  /** The picture of its activity. */
  moduleIcon?: string;
  /** Where its texts belong. */
  contextLevel?: string;
  contextInstanceId?: number;

  // The fields of the form, for an event that waits on the device.
  courseid?: number | null;
  groupcourseid?: number | null;

  /** Whether it waits on the device. A new one has a negative id until the site has it. */
  offline?: boolean;
  /** Whether its deletion waits on the device. */
  deleted?: boolean;
  /** Whether it is over. */
  ispast?: boolean;
}

export type AddonCalendarUpcoming = AddonCalendarUpcomingAnswer<AddonCalendarEvent>;
export type AddonCalendarMonth = AddonCalendarMonthAnswer<AddonCalendarEvent>;
export type AddonCalendarWeek = AddonCalendarSiteWeek<AddonCalendarEvent>;

/**
 * What of an event on the site can stay as it is while the rest changes. "time" is when it begins and how long it takes, "type"
 * for whom it is.
 */
export type AddonCalendarKeptPart = 'name' | 'description' | 'location' | 'time' | 'type';

/** What an event has in each of these parts, as the table for those that wait on the device has it. */
export type AddonCalendarParts = Record<string, object>;

/**
 * What the form of an event holds. Times are Unix seconds. An event of the site keeps a description and a place that are
 * missing.
 */
export interface AddonCalendarFormData {
  name: string;
  timestart: number;
  /** One of `ALL_TYPES`. */
  eventtype: string;
  categoryid?: number | null;
  courseid?: number | null;
  groupcourseid?: number | null;
  groupid?: number | null;
  /** HTML. */
  description?: string | null;
  location?: string | null;
  /** 0: none, 1: until `timedurationuntil`, 2: `timedurationminutes`. */
  duration?: number | null;
  timedurationuntil?: number | null;
  timedurationminutes?: number | null;
  /** Whether a new event is there in several weeks, and in how many. */
  repeat?: boolean | number | null;
  repeats?: number | null;
  /** Of the series that it belongs to. */
  repeatid?: number | null;
  /** Whether the whole series changes. */
  repeateditall?: boolean | number | null;
  /** The parts that the user hasn't changed. They keep the value that they have on the site when the rest is sent. */
  kept?: readonly AddonCalendarKeptPart[];
  /** What its author has seen of the site's event. Where somebody has changed the same since, it is refused. */
  seen?: AddonCalendarParts;
}

/** What a user wants to see of the calendar. */
export interface AddonCalendarFilter {
  /** Whether anything is left out. */
  filtered: boolean;
  courseId?: number | string | false | null;
  /** Of the course. */
  categoryId?: number | string | false | null;
  site: boolean;
  category: boolean;
  course: boolean;
  group: boolean;
  user: boolean;
}

/** Both names are translation keys. */
export interface AddonCalendarWeekDay {
  shortname: string;
  fullname: string;
}

export interface AddonCalendarReminder {
  id: number;
  eventid: number;
  /** Unix seconds; `DEFAULT_REMINDER` when it follows the default time. */
  time: number;
}

/** What has become of an event that was saved. */
export interface AddonCalendarSavedEvent {
  /** Whether the site has it. Otherwise it waits on the device. */
  sent: boolean;
  event: AddonCalendarEvent;
}

/** Data of the events that tell that one of the calendar was made, changed, deleted or brought back. */
export interface AddonCalendarChangedData {
  eventId: number;
  /** As it is now; missing when it is gone. */
  event?: AddonCalendarEvent;
  /** As it was; missing when it is new. */
  before?: AddonCalendarEvent;
}

/** What a synchronisation has done. */
export interface AddonCalendarSyncResult {
  warnings: string[];
  /** Whether the site has changed. */
  updated: boolean;
  /** What it has of the events that were made or changed. */
  events: AddonCalendarEvent[];
  /** The ids of those that it has deleted. */
  deleted: number[];
  /** The screen that has asked for it, and the day that it shows. */
  source?: string;
  day?: number;
  month?: number;
  year?: number;
}
