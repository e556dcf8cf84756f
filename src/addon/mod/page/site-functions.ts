import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** The site's functions for pages. */

export const GET_PAGES = 'mod_page_get_pages_by_courses';
export const VIEW_PAGE = 'mod_page_view_page';

export interface AddonModPageData extends CoreCourseActivityRecord {
  /** Settings, serialized by the site. */
  displayoptions?: string;
  /** Unix seconds, or 0. */
  timemodified?: number;
}
