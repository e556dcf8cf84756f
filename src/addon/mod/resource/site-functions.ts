import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** The site's functions for file resources. */

export const GET_RESOURCES = 'mod_resource_get_resources_by_courses';
export const VIEW_RESOURCE = 'mod_resource_view_resource';

export interface AddonModResourceData extends CoreCourseActivityRecord {
  /** 0 if the app decides; 1 to show the file in the page. */
  display?: number;
  /** More settings, serialized by the site. */
  displayoptions?: string;
}
