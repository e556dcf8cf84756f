import type {
  AddonCalendarMonthAnswer,
  AddonCalendarSiteEvent,
  AddonCalendarUpcomingAnswer,
  AddonCalendarWeek as AddonCalendarSiteWeek,
} from './site-functions';

/** An event as shown on pages: from the site, or created or changed on the device. */
export interface AddonCalendarEvent extends AddonCalendarSiteEvent {
  // Added by `formatEvent` of the helper.
  /** Activities count as "course". */
  formattedType?: string;
  eventIcon?: string;
  /** The icon of its activity. */
  moduleIcon?: string;
  /** The context of its texts. */
  contextLevel?: string;
  contextInstanceId?: number;

  /** The form's field of an unsent event. */
  groupcourseid?: number | null;

  /** Whether it has unsent changes. A new event has a negative id until it is sent. */
  offline?: boolean;
  /** Whether its deletion is unsent. */
  deleted?: boolean;
  /** Whether it is over. */
  ispast?: boolean;
}

export type AddonCalendarUpcoming = AddonCalendarUpcomingAnswer<AddonCalendarEvent>;
export type AddonCalendarMonth = AddonCalendarMonthAnswer<AddonCalendarEvent>;
export type AddonCalendarWeek = AddonCalendarSiteWeek<AddonCalendarEvent>;

/**
 * The parts of an event that can keep the site's values while others change. "time" includes the start and the duration,
 * "type" the course, group or category.
 */
export type AddonCalendarKeptPart = 'name' | 'description' | 'location' | 'time' | 'type';

/** The values of each part, by the column names of the offline table. */
export type AddonCalendarParts = Record<string, object>;

/**
 * The values of an event's form. Times are Unix seconds. If the description or the location is missing, the site's value
 * is kept.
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
  /** Whether a new event is repeated weekly, and the number of repetitions. */
  repeat?: boolean | number | null;
  repeats?: number | null;
  /** The id of its series. */
  repeatid?: number | null;
  /** Whether to change the whole series. */
  repeateditall?: boolean | number | null;
  /** The parts that the user hasn't changed. When the event is sent, they keep their current values on the site. */
  kept?: readonly AddonCalendarKeptPart[];
  /** The site's values that the user has seen. If another user has changed them since, the change is refused. */
  seen?: AddonCalendarParts;
}

/** The events that a user wants to see. */
export interface AddonCalendarFilter {
  /** Whether the filter excludes anything. */
  filtered: boolean;
  courseId?: number | string | false | null;
  /** The id of the course's category. */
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
  /** Unix seconds; `DEFAULT_REMINDER` if it uses the default time. */
  time: number;
}

/** The result of saving an event. */
export interface AddonCalendarSavedEvent {
  /** Whether it was sent. Otherwise it is stored on the device. */
  sent: boolean;
  event: AddonCalendarEvent;
}

/** Data of the events for creating, changing, deleting or restoring a calendar event. */
export interface AddonCalendarChangedData {
  eventId: number;
  /** The new version; missing if it was deleted. */
  event?: AddonCalendarEvent;
  /** The old version; missing if it is new. */
  before?: AddonCalendarEvent;
}

/** The result of a synchronisation. */
export interface AddonCalendarSyncResult {
  warnings: string[];
  /** Whether data on the site has changed. */
  updated: boolean;
  /** The new versions of created or changed events. */
  events: AddonCalendarEvent[];
  /** The ids of deleted events. */
  deleted: number[];
  /** The page that has started it, and the day that it shows. */
  source?: string;
  day?: number;
  month?: number;
  year?: number;
}
