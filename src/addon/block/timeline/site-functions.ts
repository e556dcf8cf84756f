/** What the app and a site say to each other about the timeline. */

export const GET_EVENTS_BY_TIME = 'core_calendar_get_action_events_by_timesort';
export const GET_EVENTS_BY_COURSES = 'core_calendar_get_action_events_by_courses';
export const GET_EVENTS_BY_COURSE = 'core_calendar_get_action_events_by_course';

/** Something that the user has to do. */
export interface AddonBlockTimelineActionEvent {
  id: number;
  /** HTML. */
  name: string;
  url: string;
  /** Unix seconds. */
  timesort: number;
  course?: { id: number; fullnamedisplay: string };
  /** The type of its activity. */
  modulename?: string;
  /** Of its activity. */
  coursemodule?: number;
  action?: {
    name: string;
    /** It may hold HTML entities. */
    url: string;
    actionable: boolean;
    showitemcount?: boolean;
    itemcount?: number;
  };

  // The app adds the rest.
  iconUrl?: string;
}

export interface AddonBlockTimelineEventsAnswer {
  events: AddonBlockTimelineActionEvent[];
  lastid?: number;
}

export interface AddonBlockTimelineCoursesAnswer {
  groupedbycourse: (AddonBlockTimelineEventsAnswer & { courseid: number })[];
}
