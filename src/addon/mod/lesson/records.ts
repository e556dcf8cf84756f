import type { AddonModLessonPageAttemptRecord } from './providers/offline';
import type {
  AddonModLessonAccessInfo,
  AddonModLessonContentPageView,
  AddonModLessonPageRecord,
  AddonModLessonPossibleJump,
  AddonModLessonRecord,
} from './site-functions';

/** What the app makes of lessons, be it from the answers of a site or by itself. */

/** Where the answers of each page lead: by page id, then by `jumpto`. */
export type AddonModLessonJumpsIndex = Record<number, Record<number, AddonModLessonPossibleJump>>;

/** Pages by their ids. */
export type AddonModLessonPagesIndex = Record<number, AddonModLessonPageRecord>;

/** A retake that is being played, with what stays the same meanwhile. */
export interface AddonModLessonPlay {
  lesson: AddonModLessonRecord;
  courseId: number;
  /** As it was when the retake began, or was taken up again. */
  accessInfo: AddonModLessonAccessInfo;
  /** The one that the site has accepted, where there is one. */
  password?: string;
  /** Whether the user looks at a retake that is over. */
  review: boolean;
  /** Whether the device stands in for the site. */
  offline: boolean;
  siteId: string;
}

/** How an answer was judged. */
export interface AddonModLessonJudgement {
  /** That of the answer that it matches; 0 for none. */
  answerid: number;
  /** Whether there was nothing to judge. */
  noanswer: boolean;
  correctanswer: boolean;
  /** A jump code, or the id of a page. */
  newpageid: number;
  /** HTML: the feedback for this answer. */
  response: string;
  /** HTML: the answer as it is shown to the user. */
  studentanswer: string;
  /** The answer as it is recorded. */
  userresponse: unknown;
  /** The number that was typed. */
  useranswer?: number;
}

/** The result of an answer, judged by the site or the device. */
export interface AddonModLessonProcessPageResult {
  /** Where it leads: the id of a page, or `LESSON_EOL`. */
  newpageid: number;
  /** Whether nothing was answered. It didn't count. */
  noanswer: boolean;
  correctanswer: boolean;
  /** HTML: the question, what was answered, and what the lesson says to that. */
  feedback: string;
  /** The ways to go on. Empty where there is nothing to say, and the user goes on to `newpageid` at once. */
  buttons: AddonModLessonFeedbackButton[];
  ongoingscore: string;
  reviewmode: boolean;
  /** Whether the device has judged it, and has it wait there. The retake goes on there too. */
  offline: boolean;
}

export interface AddonModLessonFeedbackButton {
  /** Or `LESSON_EOL`. */
  pageId: number;
  /** Translation key. */
  label: string;
}

/** Something that there is to say at the end of a lesson. */
export interface AddonModLessonEolValue {
  name: string;
  value: any;
  /** Empty where the value needs none. */
  message: string;
  /** Of "reviewlesson": the page from which the user can look at it again. */
  pageid?: number;
}

export interface AddonModLessonFinishRetakeResult {
  /** By name. */
  data: Record<string, AddonModLessonEolValue>;
}

export interface AddonModLessonGradeInfo {
  /** Points where answers have scores, or correct answers. */
  earned: number;
  /** The points that could have been earned so far. */
  total: number;
  /** How many answers were given. */
  attempts: number;
  /** How many questions they belong to. */
  nquestions: number;
  /** How many of these only a teacher can mark. */
  nmanual: number;
  /** What those are worth. */
  manualpoints: number;
}

/** What the site would tell with a page. */
export interface AddonModLessonOfflineData {
  reviewmode: boolean;
  /** A percentage. Absent where it isn't shown. */
  progress?: number;
  ongoingscore: string;
}

/** The pages without questions that were seen in a retake. */
export interface AddonModLessonViewedContentPages {
  online: AddonModLessonContentPageView[];
  offline: AddonModLessonPageAttemptRecord[];
}
