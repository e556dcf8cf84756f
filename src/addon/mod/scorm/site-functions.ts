import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreWSWarning } from '@providers/site-functions';

/** The site's functions for SCORM packages. Times are Unix seconds. */

export const GET_SCORMS = 'mod_scorm_get_scorms_by_courses';
export const GET_ACCESS_INFORMATION = 'mod_scorm_get_scorm_access_information';
export const VIEW_SCORM = 'mod_scorm_view_scorm';
export const LAUNCH_SCO = 'mod_scorm_launch_sco';

// These names, their parameters and their answers are assumptions that haven't been checked with a real site.
export const GET_ATTEMPT_COUNT = 'mod_scorm_get_scorm_attempt_count';
export const GET_SCOS = 'mod_scorm_get_scorm_scos';
export const GET_USER_DATA = 'mod_scorm_get_scorm_user_data';
export const SAVE_TRACKS = 'mod_scorm_save_scorm_tracks';

/** One package. */
export interface AddonModScormRecord extends CoreCourseActivityRecord {
  course: number;
  coursemodule: number;
  /** Only "SCORM_1.2" can be played. */
  version?: string;
  /** The name or address of the file. */
  reference?: string;
  packageurl?: string;
  /** In bytes. 0 or undefined if the site doesn't return it. */
  packagesize?: number;
  /** Changes with the file. Undefined if the site doesn't return it. This name is chosen. */
  packagehash?: string;
  /** False if the file may be downloaded. */
  protectpackagedownloads?: boolean;
  /** 0 if there is none. Undefined if the site hides the details, because the package isn't open. */
  timeopen?: number;
  /** 0 if there is none. */
  timeclose?: number;
  /** 0 if the number is unlimited. */
  maxattempt?: number;
  /** One of the `GRADE…` values. */
  grademethod?: number;
  /** How the final grade is calculated from the attempts: one of the `…ATTEMPT` values. */
  whatgrade?: number;
  maxgrade?: number;
  /** One of the `SCORM_FORCEATTEMPT_…` values. */
  forcenewattempt?: number;
  /** Whether the button to browse it without a grade is hidden. */
  hidebrowse?: number | boolean;
  /** Whether it is locked after the last attempt. */
  lastattemptlock?: number | boolean;
  displayattemptstatus?: number;
  displaycoursestructure?: number | boolean;
  /** When the page before the package is skipped: one of the `SKIPVIEW_…` values. This name is chosen. */
  skipview?: number;
  /** 3 if the player shows no table of contents. */
  hidetoc?: number;
  /** Whether the frame has the size of the package. */
  popup?: number | boolean;
  width?: number;
  height?: number;
  /** 1 if the next SCO opens automatically. */
  auto?: number | string;
  /** Whether the runtime saves automatically. */
  autocommit?: number | boolean;
  /** Whether a SCO with a score counts as completed. This name is chosen. */
  forcecompleted?: number | boolean;

  // The following fields are added by the app.
  /** Why the site hides the details. */
  warningMessage?: string;
  /** The address of the course module, by which the folder of the package is found. */
  moduleurl?: string;
}

export interface AddonModScormAttemptGrade {
  number: number;
  /** -1 if there is none. */
  grade: number;
}

export interface AddonModScormsAnswer {
  scorms?: AddonModScormRecord[];
  warnings?: CoreWSWarning[];
}

export interface AddonModScormAccessInfo {
  /** Whether the user sees the scores of SCOs. */
  canviewscores?: boolean;
}

export interface AddonModScormParams {
  scormid: number;
}

export interface AddonModScormAttemptCountParams extends AddonModScormParams {
  userid: number;
  /** Whether to ignore attempts without a grade and a completion. */
  ignoremissingcompletion: boolean;
}

export interface AddonModScormAttemptCountAnswer {
  attemptscount: number;
}

/** Further data of an item from the manifest, such as "prerequisites" or "masteryscore". */
export interface AddonModScormExtraData {
  element: string;
  value: string;
}

/** One item of a package: an organisation, a heading, a SCO or an asset. Parents come before their children. */
export interface AddonModScormScoRecord {
  id: number;
  /** The identifier in the manifest, which other items and prerequisites use. */
  identifier: string;
  title: string;
  /** The identifier of its organisation; empty for an organisation. */
  organization: string;
  /** The identifier of the item above it; "/" for an organisation. */
  parent: string;
  /** "sco" if it uses the runtime, "asset" if it doesn't; empty if it can't be opened. */
  scormtype: string;
  sortorder: number;
  /** A path in the package, or an address on another site; empty if it can't be opened. */
  launch: string;
  extradata?: AddonModScormExtraData[];
}

export interface AddonModScormScosParams extends AddonModScormParams {
  /** The identifier of an organisation; empty for all. */
  organization: string;
}

export interface AddonModScormScosAnswer {
  scos: AddonModScormScoRecord[];
  warnings?: CoreWSWarning[];
}

export interface AddonModScormUserDataParams extends AddonModScormParams {
  attempt: number;
}

/** An element of the data model with its value. Names have "_" before an index: "cmi.objectives_1.id". */
export interface AddonModScormDataEntry {
  element: string;
  value: string | number;
}

export interface AddonModScormUserDataAnswer {
  data: {
    scoid: number;
    userdata: AddonModScormDataEntry[];
    defaultdata: AddonModScormDataEntry[];
  }[];
  warnings?: CoreWSWarning[];
}

export interface AddonModScormTracksParams {
  scoid: number;
  attempt: number;
  tracks: AddonModScormDataEntry[];
}
