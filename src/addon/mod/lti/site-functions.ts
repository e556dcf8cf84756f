import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** What the app and a site say to each other about external tools. */

export const GET_LTIS = 'mod_lti_get_ltis_by_courses';
export const GET_LAUNCH_DATA = 'mod_lti_get_tool_launch_data';
export const VIEW_LTI = 'mod_lti_view_lti';

export interface AddonModLtiData extends CoreCourseActivityRecord {
  /** Whether the description stands above the button that launches the tool. */
  showdescriptionlaunch?: boolean | number;
  icon?: string;
  /** The same icon at an address with "https". */
  secureicon?: string;
}

export interface AddonModLtiParameter {
  name: string;
  value: string;
}

export interface AddonModLtiLaunchData {
  /** Where the tool takes the parameters. */
  endpoint: string;
  /** Signed: the tool accepts them only as they are. */
  parameters: AddonModLtiParameter[];
}
