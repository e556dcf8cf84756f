import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** What the app and a site say to each other about URL activities. */

export const GET_URLS = 'mod_url_get_urls_by_courses';
export const VIEW_URL = 'mod_url_view_url';

export interface AddonModUrlData extends CoreCourseActivityRecord {
  /** As the teacher has typed it. */
  externalurl: string;
  /** One of the `RESOURCELIB_DISPLAY_…` constants of `CoreConstants`. */
  display: number;
}
