import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreWSWarning } from '@providers/site-functions';
import type { CoreWSFile } from '@providers/ws';

/** What the app and a site say to each other about feedback forms. */

export const GET_FEEDBACKS = 'mod_feedback_get_feedbacks_by_courses';
export const GET_ACCESS_INFORMATION = 'mod_feedback_get_feedback_access_information';
export const GET_ITEMS = 'mod_feedback_get_items';
export const GET_PAGE_ITEMS = 'mod_feedback_get_page_items';
export const GET_NON_RESPONDENTS = 'mod_feedback_get_non_respondents';
export const GET_RESUME_PAGE = 'mod_feedback_launch_feedback';
export const GET_CURRENT_COMPLETED = 'mod_feedback_get_current_completed_tmp';
export const GET_LAST_COMPLETED = 'mod_feedback_get_last_completed';

// These names are chosen, and not verified with a site. So are their parameters and answers.
export const VIEW_FEEDBACK = 'mod_feedback_view_feedback';
export const GET_ANALYSIS = 'mod_feedback_get_analysis';
export const GET_RESPONSES_ANALYSIS = 'mod_feedback_get_responses_analysis';
export const GET_CURRENT_VALUES = 'mod_feedback_get_unfinished_responses';
export const GET_COMPLETED_VALUES = 'mod_feedback_get_finished_responses';
export const PROCESS_PAGE = 'mod_feedback_process_page';

export interface AddonModFeedbackRecord extends CoreCourseActivityRecord {
  coursemodule: number;
  /** Unix seconds; 0 for none. */
  timeopen?: number;
  /** Unix seconds; 0 for none. */
  timeclose?: number;
  /** Whether questions are shown with their numbers. */
  autonumbering?: boolean;
  /** HTML. */
  page_after_submit?: string;
  pageaftersubmitfiles?: CoreWSFile[];
}

/** What the user may do with a feedback form, and what it is like. */
export interface AddonModFeedbackAccessInfo {
  canviewanalysis: boolean;
  /** Whether the user may see what single people have answered. */
  canviewreports: boolean;
  canedititems: boolean;
  cancomplete: boolean;
  /** Whether the user may answer now. Where it is open, no means that they have. */
  cansubmit: boolean;
  isempty: boolean;
  isopen: boolean;
  isanonymous: boolean;
}

/** A question, or something that stands between the questions. */
export interface AddonModFeedbackItem {
  id: number;
  /**
   * "label", "info", "numeric", "textfield", "textarea", "multichoice", "multichoicerated", "pagebreak" or "captcha". Sites may
   * have others.
   */
  typ: string;
  /** HTML. */
  name: string;
  label: string;
  /** What the type needs to know: choices, bounds, the text of a label. */
  presentation: string;
  /** Letters. */
  options: string;
  /** JSON for a captcha; for an info item what it says. */
  otherdata?: string;
  /** The item whose answer decides whether this one is asked; 0 for none. */
  dependitem: number;
  /** The answer that it needs: a number, a text, or the label of a choice. The name of the field is chosen. */
  dependvalue?: string;
  required: boolean;
  itemnumber?: number;
  itemfiles?: CoreWSFile[];
}

export interface AddonModFeedbackItemsAnswer {
  items: AddonModFeedbackItem[];
  warnings?: CoreWSWarning[];
}

export interface AddonModFeedbackPageItemsAnswer extends AddonModFeedbackItemsAnswer {
  hasprevpage: boolean;
  hasnextpage: boolean;
}

export interface AddonModFeedbackAnalysis {
  completedcount: number;
  itemscount: number;
  /** The values are the answers as they were sent: for choices, their positions. */
  itemsdata: { item: AddonModFeedbackItem; data?: string[] }[];
  warnings?: CoreWSWarning[];
}

/** What somebody has answered. */
export interface AddonModFeedbackAttempt {
  id: number;
  /** Only of those with names. */
  fullname?: string;
  userid?: number;
  profileimageurl?: string;
  /** Unix seconds. */
  timemodified?: number;
  /** Only of those without. */
  number?: number;
  /** The answers by the ids of their items, each as people read it: HTML. */
  responses: { id: number; printval: string }[];
}

export interface AddonModFeedbackResponsesAnalysis {
  attempts: AddonModFeedbackAttempt[];
  totalattempts: number;
  anonattempts: AddonModFeedbackAttempt[];
  totalanonattempts: number;
  warnings?: CoreWSWarning[];
}

/** Somebody who hasn't answered. */
export interface AddonModFeedbackNonRespondent {
  userid: number;
  fullname: string;
  profileimageurl?: string;
  /** Whether they have begun. */
  started: boolean;
}

export interface AddonModFeedbackNonRespondentsAnswer {
  users: AddonModFeedbackNonRespondent[];
  total: number;
  warnings?: CoreWSWarning[];
}

export interface AddonModFeedbackResumeAnswer {
  /** -1 where the last page has been reached. */
  gopage?: number;
}

/** The user's answers that are not handed in yet, or the last that were. */
export interface AddonModFeedbackCompletedAnswer {
  feedback?: { id: number; /** Unix seconds. */ timemodified?: number };
}

export interface AddonModFeedbackValuesAnswer {
  responses: { /** The id of its item. */ item: number; value: string }[];
}

export interface AddonModFeedbackParams {
  feedbackid: number;
}

export interface AddonModFeedbackPageParams extends AddonModFeedbackParams {
  page: number;
}

export interface AddonModFeedbackGroupParams extends AddonModFeedbackParams {
  /** 0 lets the site choose. */
  groupid: number;
}

export interface AddonModFeedbackGroupPageParams
  extends AddonModFeedbackGroupParams, AddonModFeedbackPageParams {}

export interface AddonModFeedbackProcessParams extends AddonModFeedbackPageParams {
  /** Named by the type of the item, "_" and its id. Ticked choices are separated by "|". */
  responses: { name: string; value: string }[];
  /** Whether the user goes to the page before. The answers needn't be complete then. */
  goprevious: boolean;
}

export interface AddonModFeedbackProcessAnswer {
  /** The page that comes next. The same one, or none, where the answers can't be taken. */
  jumpto?: number | string | null;
  completed: boolean;
  /** HTML. */
  completionpagecontents?: string;
  siteaftersubmit?: string;
  warnings?: CoreWSWarning[];
}
