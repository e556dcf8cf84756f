import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about the calendar. All times and durations are in seconds; months count from 1. */

export const GET_UPCOMING = 'core_calendar_get_calendar_upcoming_view';
export const GET_MONTH = 'core_calendar_get_calendar_monthly_view';
export const GET_EVENT = 'core_calendar_get_calendar_event_by_id';
export const GET_ALLOWED_TYPES = 'core_calendar_get_allowed_event_types';
export const DELETE_EVENTS = 'core_calendar_delete_calendar_events';

// These names are chosen, and not verified with a site. So are the parameters and answers of all functions.
export const GET_DAY = 'core_calendar_get_calendar_day_view';
export const GET_EVENTS = 'core_calendar_get_calendar_events';
export const GET_ACCESS_INFORMATION = 'core_calendar_get_calendar_access_information';
export const SUBMIT_EVENT = 'core_calendar_submit_create_update_form';

/** The events of a course alone, or of a category. */
export interface AddonCalendarPlaceParams {
  courseid?: number;
  categoryid?: number;
}

export interface AddonCalendarMonthParams extends AddonCalendarPlaceParams {
  year: number;
  month: number;
}

export interface AddonCalendarDayParams extends AddonCalendarMonthParams {
  day: number;
}

/** Those that go on during any moment of the window, also where they have begun before. */
export interface AddonCalendarEventsParams {
  events: {
    courseids?: number[];
    groupids?: number[];
    /** Single ones, whenever they are. */
    eventids?: number[];
  };
  options: {
    /** Whether those of the user come too. */
    userevents: boolean;
    /** The same for those of the site. */
    siteevents: boolean;
    timestart: number;
    /** Still in the window. */
    timeend: number;
  };
}

export interface AddonCalendarSubmitParams {
  /** The fields of `AddonCalendarSubmittedForm`, written as browsers write a form. */
  formdata: string;
}

export interface AddonCalendarDeleteParams {
  events: {
    eventid: number;
    /** Whether all events of its series go. */
    repeat: boolean;
  }[];
}

/** An event as the form of the site has it. */
export interface AddonCalendarSubmittedForm {
  /** 0 for a new one. */
  id: number;
  name: string;
  timestart: number;
  eventtype: string;
  /** Only those of its type are there. */
  categoryid?: number;
  courseid?: number;
  groupcourseid?: number;
  groupid?: number;
  /** HTML. */
  description: string;
  location: string;
  /** 0: none, 1: until `timedurationuntil`, 2: `timedurationminutes`. */
  duration: number;
  timedurationuntil?: number;
  timedurationminutes?: number;
  /** 1 where a new event is there in several weeks. */
  repeat?: number;
  /** In how many. */
  repeats?: number;
  repeatid?: number;
  /** 1 where the whole series changes. */
  repeateditall?: number;
}

export interface AddonCalendarSiteEvent {
  id: number;
  /** HTML. */
  name: string;
  /** HTML. */
  description?: string;
  /** HTML. */
  location?: string;
  /** "site", "category", "course", "group", "user", or a word of an activity. */
  eventtype: string;
  timestart: number;
  /** 0 for none. */
  timeduration: number;
  /** The type of its activity. */
  modulename?: string;
  /** The page that it is about. */
  url?: string;
  userid?: number;
  categoryid?: number;
  category?: { id: number; name?: string };
  course?: { id: number; fullname: string };
  groupid?: number;
  groupname?: string;
  /** The same for all events of a series. */
  repeatid?: number;
  /** How many the series has. */
  eventcount?: number;
  canedit?: boolean;
  candelete?: boolean;
  /** When it is, as HTML. */
  formattedtime?: string;
}

export interface AddonCalendarUpcomingAnswer<Event = AddonCalendarSiteEvent> {
  events: Event[];
}

export interface AddonCalendarMonthAnswer<Event = AddonCalendarSiteEvent> {
  weeks: AddonCalendarWeek<Event>[];
  /** The day with which weeks begin: 0 for Sunday. */
  startingweekday?: number;
}

export interface AddonCalendarWeek<Event = AddonCalendarSiteEvent> {
  /** One for each blank cell before the first day of the month, and after the last. */
  prepadding: number[];
  postpadding: number[];
  days: AddonCalendarWeekDayRecord<Event>[];
}

/** A day of a month. */
export interface AddonCalendarWeekDayRecord<Event = AddonCalendarSiteEvent> {
  mday: number;
  istoday: boolean;
  isweekend: boolean;
  hasevents: boolean;
  /** Whether an event of several days ends on it. */
  haslastdayofevent: boolean;
  /** One for each type that it has events of. */
  calendareventtypes: string[];
  events: Event[];
}

export interface AddonCalendarDayAnswer<Event = AddonCalendarSiteEvent> {
  events: Event[];
}

export interface AddonCalendarEventsAnswer {
  events: AddonCalendarSiteEvent[];
  warnings?: CoreWSWarning[];
}

export interface AddonCalendarEventAnswer {
  event: AddonCalendarSiteEvent;
  warnings?: CoreWSWarning[];
}

/** Without an event, the site tells what is wrong with the form. */
export interface AddonCalendarSubmitAnswer {
  event?: AddonCalendarSiteEvent;
  validationerror?: boolean;
}

export interface AddonCalendarAllowedTypesAnswer {
  allowedeventtypes?: string[];
  warnings?: CoreWSWarning[];
}

/** What the user may do in a course, or on the site as a whole. */
export interface AddonCalendarAccessInformation {
  canmanageentries: boolean;
  canmanageownentries: boolean;
  canmanagegroupentries: boolean;
  warnings?: CoreWSWarning[];
}
