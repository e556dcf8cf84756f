import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about SCORM packages. Times are Unix seconds. */

export const GET_SCORMS = 'mod_scorm_get_scorms_by_courses';
export const GET_ACCESS_INFORMATION = 'mod_scorm_get_scorm_access_information';
export const VIEW_SCORM = 'mod_scorm_view_scorm';
export const LAUNCH_SCO = 'mod_scorm_launch_sco';

// These names, their parameters and their answers are chosen, and not verified with a site.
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
  /** The name or the address of the file. */
  reference?: string;
  packageurl?: string;
  /** Bytes; 0 or absent where the site doesn't tell. */
  packagesize?: number;
  /** Another one for each file. Absent where the site doesn't tell. This name is chosen. */
  packagehash?: string;
  /** False where the file may be downloaded. */
  protectpackagedownloads?: boolean;
  /** 0 for none. Absent where the site keeps the details back, because the package is closed or not open yet. */
  timeopen?: number;
  /** 0 for none. */
  timeclose?: number;
  /** 0 for any number. */
  maxattempt?: number;
  /** One of the `GRADE…` values. */
  grademethod?: number;
  /** How the grades of attempts make one: one of the `…ATTEMPT` values. */
  whatgrade?: number;
  maxgrade?: number;
  /** One of the `SCORM_FORCEATTEMPT_…` values. */
  forcenewattempt?: number;
  /** Whether it can't be browsed without a grade. */
  hidebrowse?: number | boolean;
  /** Whether it can't be opened any more after the last attempt. */
  lastattemptlock?: number | boolean;
  displayattemptstatus?: number;
  displaycoursestructure?: number | boolean;
  /** When the page before the package is left out: one of the `SKIPVIEW_…` values. This name is chosen. */
  skipview?: number;
  /** 3 where the player shows no table of contents. */
  hidetoc?: number;
  /** Whether the frame has the size of the package. */
  popup?: number | boolean;
  width?: number;
  height?: number;
  /** 1 where the next SCO follows by itself. */
  auto?: number | string;
  /** Whether the runtime saves by itself. */
  autocommit?: number | boolean;
  /** Whether a SCO with a score counts as completed. This name is chosen. */
  forcecompleted?: number | boolean;

  // The app itself writes the rest.
  /** Why the site keeps the details back. */
  warningMessage?: string;
  /** The address of the course module, which names the folder of the package. */
  moduleurl?: string;
}

export interface AddonModScormAttemptGrade {
  number: number;
  /** -1 where there is none. */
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
  /** Whether attempts count that have neither a grade nor a completion. */
  ignoremissingcompletion: boolean;
}

export interface AddonModScormAttemptCountAnswer {
  attemptscount: number;
}

/** What the manifest says besides of an item, by the names that it uses, such as "prerequisites" or "masteryscore". */
export interface AddonModScormExtraData {
  element: string;
  value: string;
}

/** One item of a package: an organisation, a heading, a SCO or an asset. Parents come before their children. */
export interface AddonModScormScoRecord {
  id: number;
  /** What parents and prerequisites call it. */
  identifier: string;
  title: string;
  /** The identifier of its organisation; empty for an organisation. */
  organization: string;
  /** The identifier of the item above it; "/" for an organisation. */
  parent: string;
  /** "sco" for what talks to the runtime, "asset" for what doesn't; empty for what can't be launched. */
  scormtype: string;
  sortorder: number;
  /** A path in the package, or an address elsewhere; empty for what can't be launched. */
  launch: string;
  extradata?: AddonModScormExtraData[];
}

export interface AddonModScormScosParams extends AddonModScormParams {
  /** An identifier; empty for all. */
  organization: string;
}

export interface AddonModScormScosAnswer {
  scos: AddonModScormScoRecord[];
  warnings?: CoreWSWarning[];
}

export interface AddonModScormUserDataParams extends AddonModScormParams {
  attempt: number;
}

/** The name of an element of the data model, and what it holds. Names have "_" before an index: "cmi.objectives_1.id". */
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
