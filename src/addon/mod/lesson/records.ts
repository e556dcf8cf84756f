import type { AddonModLessonPageAttemptRecord } from './providers/offline';
import type {
  AddonModLessonAccessInfo,
  AddonModLessonContentPageView,
  AddonModLessonPageRecord,
  AddonModLessonPossibleJump,
  AddonModLessonRecord,
} from './site-functions';

/** The app's own records for lessons, made from the site's answers or on the device. */

/** The targets of each page's answers: by page id, then by `jumpto`. */
export type AddonModLessonJumpsIndex = Record<number, Record<number, AddonModLessonPossibleJump>>;

/** Pages by their ids. */
export type AddonModLessonPagesIndex = Record<number, AddonModLessonPageRecord>;

/** A retake that is being played, with the data that doesn't change meanwhile. */
export interface AddonModLessonPlay {
  lesson: AddonModLessonRecord;
  courseId: number;
  /** From the time when the retake was started or continued. */
  accessInfo: AddonModLessonAccessInfo;
  /** The password that the site has accepted, if there is one. */
  password?: string;
  /** Whether the user reviews a finished retake. */
  review: boolean;
  /** Whether the lesson is played on the device. */
  offline: boolean;
  siteId: string;
}

/** The result of checking an answer. */
export interface AddonModLessonJudgement {
  /** The id of the matching answer; 0 if there is none. */
  answerid: number;
  /** Whether nothing was answered. */
  noanswer: boolean;
  correctanswer: boolean;
  /** A jump number or the id of a page. */
  newpageid: number;
  /** HTML: the feedback for this answer. */
  response: string;
  /** HTML: the answer to show to the user. */
  studentanswer: string;
  /** The answer as it is stored. */
  userresponse: unknown;
  /** The number that the user has typed. */
  useranswer?: number;
}

/** The result of an answer, judged by the site or the device. */
export interface AddonModLessonProcessPageResult {
  /** The next page: an id, or `LESSON_EOL`. */
  newpageid: number;
  /** Whether nothing was answered. This doesn't count as an attempt. */
  noanswer: boolean;
  correctanswer: boolean;
  /** HTML: the question, the user's answer and the response to it. */
  feedback: string;
  /** The buttons to continue. Empty if there is no feedback: then `newpageid` is opened at once. */
  buttons: AddonModLessonFeedbackButton[];
  ongoingscore: string;
  reviewmode: boolean;
  /** Whether the answer was checked and stored on the device. Then the retake continues there. */
  offline: boolean;
}

export interface AddonModLessonFeedbackButton {
  /** Or `LESSON_EOL`. */
  pageId: number;
  /** Translation key. */
  label: string;
}

/** A value to show at the end of a lesson. */
export interface AddonModLessonEolValue {
  name: string;
  value: any;
  /** Empty if the value has no message. */
  message: string;
  /** Only set for "reviewlesson": the page with which a review begins. */
  pageid?: number;
}

export interface AddonModLessonFinishRetakeResult {
  /** By name. */
  data: Record<string, AddonModLessonEolValue>;
}

export interface AddonModLessonGradeInfo {
  /** The score, or the number of correct answers if answers have no scores. */
  earned: number;
  /** The highest possible score so far. */
  total: number;
  /** Number of answers. */
  attempts: number;
  /** Number of answered questions. */
  nquestions: number;
  /** Number of questions that a teacher has to grade. */
  nmanual: number;
  /** The score of those questions. */
  manualpoints: number;
}

/** The values that the site would return with a page. */
export interface AddonModLessonOfflineData {
  reviewmode: boolean;
  /** In percent. `undefined` if the lesson doesn't show it. */
  progress?: number;
  ongoingscore: string;
}

/** The pages without a question that the user has viewed in a retake. */
export interface AddonModLessonViewedContentPages {
  online: AddonModLessonContentPageView[];
  offline: AddonModLessonPageAttemptRecord[];
}
