import type { AddonModLessonFinishRetakeResult, AddonModLessonGradeInfo } from '../../records';
import type { AddonModLessonAccessInfo, AddonModLessonRecord } from '../../site-functions';

type Translate = (key: string, params?: object) => string;

/** The data of a retake that was finished on the device. */
export interface AddonModLessonEndedRetake {
  lesson: AddonModLessonRecord;
  accessInfo: AddonModLessonAccessInfo;
  grade: AddonModLessonGradeInfo;
  /** A percentage. */
  progress: number;
  outOfTime: boolean;
}

/** Translation keys of the messages at the end, by the names of the values. */
const MESSAGES: Readonly<Record<string, string | undefined>> = {
  displayofgrade: 'addon.mod_lesson.displayofgrade',
  displayscorewithessays: 'addon.mod_lesson.displayscorewithessays',
  displayscorewithoutessays: 'addon.mod_lesson.displayscorewithoutessays',
  eolstudentoutoftimenoanswers: 'addon.mod_lesson.eolstudentoutoftimenoanswers',
  numberofcorrectanswers: 'addon.mod_lesson.numberofcorrectanswers',
  numberofpagesviewed: 'addon.mod_lesson.numberofpagesviewed',
  welldone: 'addon.mod_lesson.welldone',
  youshouldview: 'addon.mod_lesson.youshouldview',
};

/** Returns the same messages at the end of a retake as the site, as far as the device has the data for them. */
export function makeEndOfLesson(
  { lesson, accessInfo, grade, progress, outOfTime }: AddonModLessonEndedRetake,
  translate: Translate,
): AddonModLessonFinishRetakeResult {
  const { minquestions = 0, custom, timelimit } = lesson;
  const { attempts, nquestions, earned, total, nmanual, manualpoints } = grade;
  const result: AddonModLessonFinishRetakeResult = { data: {} };
  const say = (name: string, value: unknown = true): void =>
    addResultValueEolPage(result, name, value, true, translate);
  addResultValueEolPage(result, 'offline', true, false, translate);
  addResultValueEolPage(result, 'gradelesson', true, false, translate);
  if (accessInfo.canmanage) {
    say('displayofgrade');

    return result;
  }
  addResultValueEolPage(result, 'progresscompleted', progress, false, translate);
  if (!attempts) {
    if (outOfTime) {
      say('eolstudentoutoftimenoanswers');
    } else if (!timelimit) {
      say('welldone');
    }

    return result;
  }
  const isTooShort = nquestions < minquestions;
  if (!custom || isTooShort) {
    say('numberofpagesviewed', nquestions);
  }
  if (isTooShort) {
    say('youshouldview', minquestions);
  }
  if (!custom) {
    say('numberofcorrectanswers', earned);
  } else if (isTooShort) {
    // Too few questions were answered for a grade.
    return result;
  }
  const score = { score: earned, grade: total };
  if (nmanual) {
    const essays = { tempmaxgrade: total - manualpoints, essayquestions: nmanual };
    say('displayscorewithessays', { ...score, ...essays });
  } else {
    say('displayscorewithoutessays', score);
  }

  return result;
}

/** @param addMessage Whether the value has a message. */
export function addResultValueEolPage(
  { data }: AddonModLessonFinishRetakeResult,
  name: string,
  value: unknown,
  addMessage: boolean | undefined,
  translate: Translate,
): void {
  const params = typeof value === 'boolean' ? undefined : { $a: value };
  const message = addMessage ? translate(MESSAGES[name] ?? name, params) : '';
  data[name] = { name, value, message };
}
