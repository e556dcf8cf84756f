import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreWSFile } from '@providers/ws';

/**
 * What the app and a site say to each other about lessons. Times are Unix seconds, grades are percentages. What the site's
 * functions call an attempt is a retake: one go through the lesson. Here, an attempt is one answer to a page, or one view.
 */

export const GET_LESSONS = 'mod_lesson_get_lessons_by_courses';
export const GET_LESSON = 'mod_lesson_get_lesson';
export const GET_ACCESS_INFORMATION = 'mod_lesson_get_lesson_access_information';
export const GET_PAGES = 'mod_lesson_get_pages';
export const GET_POSSIBLE_JUMPS = 'mod_lesson_get_pages_possible_jumps';
export const GET_QUESTIONS_ATTEMPTS = 'mod_lesson_get_questions_attempts';
export const GET_RETAKES_OVERVIEW = 'mod_lesson_get_attempts_overview';
export const GET_USER_RETAKE = 'mod_lesson_get_user_attempt';
export const GET_TIMERS = 'mod_lesson_get_user_timers';
export const LAUNCH_RETAKE = 'mod_lesson_launch_attempt';

// These names, their parameters and their answers are chosen, and not verified with a site.
export const VIEW_LESSON = 'mod_lesson_view_lesson';
export const GET_PAGE_DATA = 'mod_lesson_get_page_data';
export const GET_CONTENT_PAGES_VIEWED = 'mod_lesson_get_content_pages_viewed';
export const PROCESS_PAGE = 'mod_lesson_process_page';
export const FINISH_RETAKE = 'mod_lesson_finish_attempt';

export interface AddonModLessonRecord extends CoreCourseActivityRecord {
  course: number;
  coursemodule: number;
  /** Whether it shows the score so far. Absent where the site keeps it back, because the password was missing or wrong. */
  ongoing?: boolean | number;
  /** Whether each answer has a score of its own. */
  custom?: boolean | number;
  progressbar?: boolean | number;
  allowofflineattempts?: boolean | number;
  mediafiles?: CoreWSFile[];
  slideshow?: boolean | number;
  /** Seconds; 0 or absent for none. */
  timelimit?: number;
  /** Whether people can take it again. */
  retake?: boolean | number;

  // The names from here on are chosen.
  /** The highest grade; 0 where there are no grades. */
  grade?: number;
  /** How often a question can be tried in one retake; 0 for any number. */
  maxattempts?: number;
  /** Whether people are offered to try a question again that they have answered wrongly. */
  review?: boolean | number;
  /** Whether answers without a response are called right or wrong. */
  feedback?: boolean | number;
  /** How many questions at least count for the grade. */
  minquestions?: number;
  /** Whether people can look at a retake again once it is over, and change their answers. */
  modattempts?: boolean | number;
  /** Whether a list of the pages is offered. */
  displayleft?: boolean | number;
  /** Of a slide show, in pixels. */
  width?: number;
  height?: number;
  /** The colour behind a slide show, as in "#ffffff". */
  bgcolor?: string;
}

/** Why somebody can't play a lesson. */
export interface AddonModLessonPreventReason {
  /** Such as "lessonopen", "lessonclosed", "passwordprotectedlesson" or "noretake". */
  reason: string;
  /** HTML. */
  message: string;
}

export interface AddonModLessonAccessInfo {
  /** Empty if the user may play. */
  preventaccessreasons: AddonModLessonPreventReason[];
  /** Whether the user is one of its teachers. */
  canmanage: boolean;
  /** Whether the user looks at a retake that is over. */
  reviewmode: boolean;
  /** How many retakes the user has finished. It is also the number of the one that goes on, or comes next. */
  attemptscount: number;
  /** The id of a page, or `LESSON_EOL`. 0 or absent for none. */
  lastpageseen?: number;
  /** Whether a retake goes on that the user has left. */
  leftduringtimedsession: boolean;

  // These names are chosen.
  /** The page that a retake begins with. */
  firstpageid: number;
  canviewreports: boolean;
}

export interface AddonModLessonPageRecord {
  id: number;
  /** The page after it in the order of the lesson; 0 after the last one. */
  nextpageid: number;
  /** One of the `LESSON_PAGE_…` types. */
  qtype: number;
  /** Whether the answers to a short question are patterns, or several options can be chosen. */
  qoption?: boolean | number;

  // These names are chosen.
  title: string;
  /** HTML. */
  contents?: string;
  /** Whether it stands in the list of the pages. */
  display?: boolean | number;
}

export interface AddonModLessonPageItem {
  page: AddonModLessonPageRecord;
  /** Bytes. */
  filessizetotal: number;
}

/** One of the answers that a page knows. */
export interface AddonModLessonAnswerRecord {
  id: number;
  /** HTML, a number, a range or a pattern. Empty where the teacher has left it out. */
  answer: string;
  /** One of the jump codes, or the id of a page. */
  jumpto: number;
  /** HTML. What belongs to the answer in a pair; otherwise the feedback for it. */
  response: string;
  score: number;
}

/** A notice to the user. */
export interface AddonModLessonMessage {
  message: string;
}

/** A page as it is played. */
export interface AddonModLessonPageData {
  page: AddonModLessonPageRecord;
  /** Only of lessons that can be played offline, and for teachers. */
  answers: AddonModLessonAnswerRecord[];
  /** The score so far, as a sentence. */
  ongoingscore: string;
  /** A percentage. Absent for teachers, and where the lesson doesn't show it. */
  progress?: number;

  // These names are chosen.
  /**
   * HTML: the contents in an element with the class "contents", and the form. A question has one, whose fields are named as
   * `PROCESS_PAGE` takes them; other pages have one for each of their buttons.
   */
  pagecontent: string;
  /** What is shown above the page. */
  messages: AddonModLessonMessage[];
}

export interface AddonModLessonPossibleJump {
  pageid: number;
  /** As the teacher has chosen it. */
  jumpto: number;
  /** Where that leads: the id of a page, or `LESSON_EOL`. */
  calculatedjump: number;
}

/** An answer to a question, as the site has it. */
export interface AddonModLessonQuestionAttempt {
  pageid: number;
  correct: boolean | number;

  // These names are chosen.
  /** Grows with each answer. */
  id: number;
  /** That of the answer that it matched; 0 for none. */
  answerid: number;
  timeseen: number;
}

/** A view of a page without a question, as the site has it. */
export interface AddonModLessonContentPageView {
  pageid: number;
  timeseen: number;
  /** Where the user went from there. */
  newpageid?: number;
  /** Grows with each view. The name is chosen. */
  id: number;
}

/** How long a user has worked on a lesson in one go. The names are chosen. */
export interface AddonModLessonTimer {
  id: number;
  /** When the retake began. Its time limit counts from here. */
  starttime: number;
  /** When the user was last seen in it. */
  lessontime: number;
  completed: boolean | number;
}

export interface AddonModLessonRetakeSummary {
  /** Counted from 0. */
  try: number;
  /** Null where there is none, or none yet. */
  grade?: number | null;
  /** Absent or 0 while it isn't over. */
  end?: number | null;
  timestart: number;
  timeend: number;
}

export interface AddonModLessonOverviewStudent {
  id: number;
  fullname: string;
  bestgrade: number;
  attempts: AddonModLessonRetakeSummary[];
}

export interface AddonModLessonRetakesOverview {
  /** Whether there are questions with grades. */
  lessonscored: boolean | number;
  numofattempts: number;
  avescore: number | null;
  highscore: number | null;
  lowscore: number | null;
  /** Seconds, as the next ones. */
  avetime: number | null;
  hightime: number | null;
  lowtime: number | null;
  /** Only those who have begun. */
  students?: AddonModLessonOverviewStudent[];
}

/** A page that a user went through, with what they did there. */
export interface AddonModLessonAnswerPage {
  /** What the site calls this type of page, in the language that the user has there. */
  qtype: string;
  title: string;
  /** HTML. */
  contents: string;
  grayout?: boolean | number;
  /** Absent where there is nothing to answer. */
  answerdata?: {
    /** The HTML of each answer, and for questions how many have given it. */
    answers?: [answer: string, statistic?: string][];
    /** HTML. */
    response?: string;
    score?: string;
  };
}

export interface AddonModLessonUserRetake {
  answerpages: AddonModLessonAnswerPage[];
  userstats?: {
    grade: number;
    /** Absent while the retake isn't over. */
    gradeinfo?: { earned: number; total: number };
    completed: number;
    /** Seconds. The name is chosen. */
    timetotake: number;
  };
}

export interface AddonModLessonNamedValue {
  name: string;
  value: string;
}

export interface AddonModLessonParams {
  lessonid: number;
}

/** The parameters of functions that the password protects. */
export interface AddonModLessonPasswordParams extends AddonModLessonParams {
  password?: string;
}

export interface AddonModLessonAnswer {
  lesson: AddonModLessonRecord;
}

export interface AddonModLessonPagesAnswer {
  pages: AddonModLessonPageItem[];
}

export interface AddonModLessonJumpsAnswer {
  jumps?: AddonModLessonPossibleJump[];
}

export interface AddonModLessonQuestionsAttemptsParams extends AddonModLessonParams {
  /** The number of the retake. */
  attempt: number;
  userid: number;
}

export interface AddonModLessonQuestionsAttemptsAnswer {
  attempts: AddonModLessonQuestionAttempt[];
}

export interface AddonModLessonOverviewParams extends AddonModLessonParams {
  /** 0 for all participants. */
  groupid: number;
}

export interface AddonModLessonOverviewAnswer {
  /** Absent while nobody has begun. */
  data?: AddonModLessonRetakesOverview;
}

export interface AddonModLessonUserParams extends AddonModLessonParams {
  userid: number;
}

export interface AddonModLessonUserRetakeParams extends AddonModLessonUserParams {
  /** The number of the retake. */
  lessonattempt: number;
}

export interface AddonModLessonTimersAnswer {
  timers: AddonModLessonTimer[];
}

export interface AddonModLessonLaunchParams extends AddonModLessonPasswordParams {
  /** The page to go on with. Absent to begin at the front. */
  pageid?: number;
  /** Whether the user looks at the retake that is just over. */
  review: 0 | 1;
}

export interface AddonModLessonLaunchAnswer {
  /** What is shown above the first page. */
  messages?: AddonModLessonMessage[];
}

export interface AddonModLessonPageParams extends AddonModLessonPasswordParams {
  pageid: number;
  review: 0 | 1;
}

export interface AddonModLessonPagesViewedAnswer {
  pages: AddonModLessonContentPageView[];
}

export interface AddonModLessonProcessParams extends AddonModLessonPageParams {
  /**
   * The fields of the page's form: "answer", "answerid", "answer[7]" for each chosen option, "response[7]" for each pair; or
   * "jumpto" for the button of a page without a question.
   */
  data: AddonModLessonNamedValue[];
}

/** What has become of an answer. */
export interface AddonModLessonProcessAnswer {
  /** Where it leads: the id of a page, or `LESSON_EOL`. */
  newpageid: number;
  /** Whether nothing was answered. It didn't count. */
  noanswer: boolean;
  correctanswer: boolean;
  /** Whether there is nothing to say about it, so that the user goes on at once. */
  isimmediate: boolean;
  /** Whether the user is offered to try the question again. */
  cantryagain: boolean;
  /** HTML: the question, what was answered, and what the lesson says to that. */
  feedback: string;
  ongoingscore: string;
  reviewmode: boolean;
}

export interface AddonModLessonFinishParams extends AddonModLessonPasswordParams {
  /** Whether the time was over. */
  outoftime: 0 | 1;
  review: 0 | 1;
}

export interface AddonModLessonFinishAnswer {
  /**
   * What there is to say at the end. Values are JSON. That of "reviewlesson" is an address with the parameter "pageid", that
   * of "activitylink" a record with `formatted`, `href` and `label`.
   */
  data: { name: string; value: string; message: string }[];
}
