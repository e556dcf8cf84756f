import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** The site's functions for external tools. */

export const GET_LTIS = 'mod_lti_get_ltis_by_courses';
export const GET_LAUNCH_DATA = 'mod_lti_get_tool_launch_data';
export const VIEW_LTI = 'mod_lti_view_lti';

export interface AddonModLtiData extends CoreCourseActivityRecord {
  /** Whether the description is shown above the button. */
  showdescriptionlaunch?: boolean | number;
  icon?: string;
  /** The address of the same icon with "https". */
  secureicon?: string;
}

export interface AddonModLtiParameter {
  name: string;
  value: string;
}

export interface AddonModLtiLaunchData {
  /** The address to which the parameters are sent. */
  endpoint: string;
  /** They are signed, so they can't be changed. */
  parameters: AddonModLtiParameter[];
}
