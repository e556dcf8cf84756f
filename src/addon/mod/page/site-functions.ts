import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** What the app and a site say to each other about pages. */

export const GET_PAGES = 'mod_page_get_pages_by_courses';
export const VIEW_PAGE = 'mod_page_view_page';

export interface AddonModPageData extends CoreCourseActivityRecord {
  /** Settings, in the site's serialized form. */
  displayoptions?: string;
  /** Unix seconds, or 0. */
  timemodified?: number;
}
