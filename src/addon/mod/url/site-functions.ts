import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** The site's functions for URL activities. */

export const GET_URLS = 'mod_url_get_urls_by_courses';
export const VIEW_URL = 'mod_url_view_url';

export interface AddonModUrlData extends CoreCourseActivityRecord {
  /** The address as the teacher has typed it. */
  externalurl: string;
  /** One of the `RESOURCELIB_DISPLAY_…` constants of `CoreConstants`. */
  display: number;
}
