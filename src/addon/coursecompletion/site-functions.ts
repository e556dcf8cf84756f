import type { CoreWSWarning } from '@providers/site-functions';

export const MARK_COURSE_SELF_COMPLETED = 'core_completion_mark_course_self_completed';

/** The name of this function, its parameters and what it answers are chosen, and not verified with a site. */
export const GET_COURSE_COMPLETION = 'core_completion_get_course_completion_status';

/** Refusals of it: the user is no student of the course, or it doesn't track completion. */
export const NOT_TRACKED = ['notenroled', 'nocriteriaset', 'completionnotenabled'];

export interface AddonCourseCompletionParams {
  courseid: number;
  userid: number;
}

export interface AddonCourseCompletionAnswer {
  completionstatus: AddonCourseCompletionStatusRecord;
}

/** How far somebody has got in a course. */
export interface AddonCourseCompletionStatusRecord {
  completed: boolean;
  /** How many of the criteria have to be met: 1 for all, 2 for any. */
  aggregation: number;
  completions: AddonCourseCompletionCriterionRecord[];
}

export interface AddonCourseCompletionCriterionRecord {
  /** One of the `CRITERION_…` numbers, or another kind. */
  type: number;
  /** The group that it belongs to. */
  title: string;
  /** In the words of the site. */
  status: string;
  complete: boolean;
  /** Unix seconds. */
  timecompleted?: number | null;
  /** HTML. */
  details: { criteria: string; requirement: string; status: string };
}

/** Met when the student says so. */
export const CRITERION_SELF = 1;

export interface AddonCourseCompletionMarkAnswer {
  status: boolean;
  warnings?: CoreWSWarning[];
}
