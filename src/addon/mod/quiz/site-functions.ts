import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreQuestionData } from '@core/question/types';
import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about quizzes. Times are Unix seconds, unless it says otherwise. */

export const GET_QUIZZES = 'mod_quiz_get_quizzes_by_courses';
export const GET_QUIZ_ACCESS_INFORMATION = 'mod_quiz_get_quiz_access_information';
export const GET_ATTEMPT_ACCESS_INFORMATION = 'mod_quiz_get_attempt_access_information';
export const GET_USER_ATTEMPTS = 'mod_quiz_get_user_attempts';
export const GET_USER_BEST_GRADE = 'mod_quiz_get_user_best_grade';
export const GET_COMBINED_REVIEW_OPTIONS = 'mod_quiz_get_combined_review_options';
export const GET_FEEDBACK_FOR_GRADE = 'mod_quiz_get_quiz_feedback_for_grade';
export const GET_ATTEMPT_SUMMARY = 'mod_quiz_get_attempt_summary';
export const GET_ATTEMPT_REVIEW = 'mod_quiz_get_attempt_review';
export const START_ATTEMPT = 'mod_quiz_start_attempt';
export const VIEW_QUIZ = 'mod_quiz_view_quiz';
export const VIEW_ATTEMPT = 'mod_quiz_view_attempt';
export const VIEW_ATTEMPT_SUMMARY = 'mod_quiz_view_attempt_summary';
export const VIEW_ATTEMPT_REVIEW = 'mod_quiz_view_attempt_review';

// These names, their parameters and their answers are chosen, and not verified with a site.
export const GET_REQUIRED_QTYPES = 'mod_quiz_get_quiz_required_qtypes';
export const GET_ATTEMPT_DATA = 'mod_quiz_get_attempt_data';
/** Keeps answers for the time being. The questions stay at the step that they are at. */
export const SAVE_ATTEMPT = 'mod_quiz_save_attempt';
/** Takes answers, which is a new step of each question that they change. */
export const PROCESS_ATTEMPT = 'mod_quiz_process_attempt';

export interface AddonModQuizQuizData extends CoreCourseActivityRecord {
  course: number;
  coursemodule: number;
  /** The highest grade. */
  grade: number;
  /** The sum of the marks of all questions. */
  sumgrades: number | null;
  /** One of the grade methods of `AddonModQuizProvider`. */
  grademethod?: number;
  /** How many attempts everybody has; 0 for any number. */
  attempts?: number;
  /** Of grades. */
  decimalpoints: number;
  /** Of marks; absent or -1 where it is that of grades. */
  questiondecimalpoints?: number;
  /** Seconds; 0 or absent for never. */
  autosaveperiod?: number;
  /** Seconds; 0 for none. */
  timelimit?: number;
  /** 0 for any time. */
  timeopen?: number;
  /** 0 for never. */
  timeclose?: number;
  /** Seconds after the end in which an attempt can still be handed in. */
  graceperiod?: number;
  /** "sequential" where there is no way back. */
  navmethod: string;
  /** How questions treat answers. */
  preferredbehaviour: string;
  /** Whether there is feedback for grades. */
  hasfeedback?: number;
  hasquestions?: number;
  allowofflineattempts?: boolean | number;

  // Not from the site: set before the access rules are asked.
  /** Milliseconds: when it was last synchronised. */
  syncTime?: number;
  syncTimeReadable?: string;
  readableTimeLimit?: string;
}

export interface AddonModQuizAttemptRecord {
  id: number;
  quiz: number;
  userid: number;
  /** How many the user has made with this one. */
  attempt: number;
  /** Heads the names of its answers. */
  uniqueid: number;
  /** The slots of all questions in their order, and a 0 after each page. */
  layout: string;
  /** The page that the user was on last. */
  currentpage: number;
  /** Whether a teacher tries the quiz. */
  preview: boolean | number;
  /** One of the attempt states of `AddonModQuizProvider`. */
  state: string;
  timestart: number;
  /** 0 while it isn't finished. */
  timefinish: number;
  /** When the site last got something of it. */
  timemodified?: number;
  /** The mark; null until there is one. */
  sumgrades: number | null;

  /** Whether it was finished on this device, and the site doesn't know it yet. Only told of the last one. */
  finishedOffline?: boolean;
}

/** What a user may do with a quiz, or with one attempt. */
export interface AddonModQuizAccessInfo {
  /** The names of the rules, as in "quizaccess_password". */
  activerulenames?: string[];

  // Of a quiz.
  /** The rules as sentences, with markup. */
  accessrules?: string[];
  canattempt?: boolean;
  canpreview?: boolean;
  canreviewmyattempts?: boolean;
  /** Why the quiz is closed at the moment. */
  preventaccessreasons?: string[];

  // Of an attempt.
  /** Absent where there is none. */
  endtime?: number | null;
  isfinished?: boolean;
  /** Why the user can't begin another one. */
  preventnewattemptreasons?: string[];
}

/** What reviews show, by name: "marks", "feedback"… */
export type AddonModQuizReviewOptionValues = Record<string, number>;

export interface AddonModQuizReviewOptions {
  /** Of the attempt that shows most. */
  someoptions: AddonModQuizReviewOptionValues;
  /** Of the attempt that shows least. */
  alloptions: AddonModQuizReviewOptionValues;
}

export interface AddonModQuizBestGrade {
  hasgrade: boolean;
  /** Absent without one. */
  grade?: number;
}

export interface AddonModQuizFeedback {
  /** HTML. */
  feedbacktext: string;
}

/** A question in its place in an attempt. */
export interface AddonModQuizQuestion extends CoreQuestionData {
  page: number;
}

/** One page of an attempt. */
export interface AddonModQuizAttemptData {
  attempt: AddonModQuizAttemptRecord;
  /** -1 after the last one. */
  nextpage: number;
  questions: AddonModQuizQuestion[];
  /** What the rules have to say, with markup. */
  messages?: string[];
}

export interface AddonModQuizAttemptReview {
  attempt: AddonModQuizAttemptRecord;
  /** Absent where it isn't shown. */
  grade?: number | string;
  questions: AddonModQuizQuestion[];
  /** More about the attempt, such as its feedback. The content has markup. */
  additionaldata: { id: string; title: string; content: string }[];
}

/** What the access rules want to know, by the names of their fields. */
export type AddonModQuizPreflightData = Record<string, string | number | boolean>;

export interface AddonModQuizNamedValue {
  name: string;
  value: string;
}

interface WithPreflightData {
  /** Sorted by name. */
  preflightdata: AddonModQuizNamedValue[];
}

export interface AddonModQuizParams {
  quizid: number;
}

export interface AddonModQuizAttemptAccessParams extends AddonModQuizParams {
  /** 0 for the last one of the user. */
  attemptid: number;
}

export interface AddonModQuizUserParams extends AddonModQuizParams {
  userid: number;
}

export interface AddonModQuizUserAttemptsParams extends AddonModQuizUserParams {
  /** "all", "finished" or "unfinished". */
  status: string;
  includepreviews: 0 | 1;
}

export interface AddonModQuizUserAttemptsAnswer {
  attempts?: AddonModQuizAttemptRecord[];
}

export interface AddonModQuizReviewOptionsAnswer {
  someoptions?: { name: string; value: number }[];
  alloptions?: { name: string; value: number }[];
}

export interface AddonModQuizFeedbackParams extends AddonModQuizParams {
  grade: number;
}

export interface AddonModQuizSummaryParams extends WithPreflightData {
  attemptid: number;
}

export interface AddonModQuizSummaryAnswer {
  questions?: AddonModQuizQuestion[];
}

export interface AddonModQuizReviewParams {
  attemptid: number;
  /** -1 for all. */
  page: number;
}

export interface AddonModQuizRequiredQtypesAnswer {
  /** Without prefix, as in "multichoice". */
  questiontypes: string[];
}

export interface AddonModQuizStartParams extends AddonModQuizParams, WithPreflightData {
  forcenew: 0 | 1;
}

export interface AddonModQuizStartAnswer {
  attempt?: AddonModQuizAttemptRecord;
  /** Why it couldn't begin. */
  warnings?: CoreWSWarning[];
}

export interface AddonModQuizPageParams extends WithPreflightData {
  attemptid: number;
  page: number;
}

export interface AddonModQuizSaveParams extends WithPreflightData {
  attemptid: number;
  /** The answers. */
  data: AddonModQuizNamedValue[];
}

export interface AddonModQuizProcessParams extends AddonModQuizSaveParams {
  finishattempt: 0 | 1;
  timeup: 0 | 1;
}

export interface AddonModQuizProcessAnswer {
  /** That of the attempt, afterwards. */
  state: string;
}
