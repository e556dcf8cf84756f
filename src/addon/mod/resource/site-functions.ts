import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** What the app and a site say to each other about file resources. */

export const GET_RESOURCES = 'mod_resource_get_resources_by_courses';
export const VIEW_RESOURCE = 'mod_resource_view_resource';

export interface AddonModResourceData extends CoreCourseActivityRecord {
  /** 0: as the app likes; 1: within the page. */
  display?: number;
  /** More settings, in the site's serialized form. */
  displayoptions?: string;
}
