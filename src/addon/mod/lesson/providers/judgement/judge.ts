import {
  LESSON_NEXTPAGE,
  LESSON_PAGE_ESSAY,
  LESSON_PAGE_MATCHING,
  LESSON_PAGE_MULTICHOICE,
  LESSON_PAGE_NUMERICAL,
  LESSON_PAGE_SHORTANSWER,
  LESSON_PAGE_TRUEFALSE,
  MULTIANSWER_DELIMITER,
} from '../../constants';
import type {
  AddonModLessonJudgement,
  AddonModLessonJumpsIndex,
  AddonModLessonPagesIndex,
  AddonModLessonProcessPageResult,
} from '../../records';
import type { AddonModLessonPageData, AddonModLessonRecord } from '../../site-functions';
import { checkAnswerMultichoice, checkAnswerTruefalse } from './choices';
import { checkAnswerEssay } from './essay';
import { makeButtons, writeFeedback } from './feedback';
import { findShownPage } from './jumps';
import { checkAnswerMatching } from './matching';
import { checkAnswerNumerical } from './numerical';
import { checkAnswerShort } from './short-answer';

/** The data needed to check an answer on the device. */
export interface AddonModLessonJudgedPage {
  lesson: AddonModLessonRecord;
  pageData: AddonModLessonPageData;
  pageIndex: AddonModLessonPagesIndex;
  jumps: AddonModLessonJumpsIndex;
  /** How often the user has answered the page before in this retake. */
  earlierAttempts: number;
}

/** The result of an answer with its feedback. `newpageid` is an existing page or `LESSON_EOL`. */
export type AddonModLessonJudgedAnswer = AddonModLessonJudgement &
  Pick<AddonModLessonProcessPageResult, 'feedback' | 'buttons'>;

type Check = (
  lesson: AddonModLessonRecord,
  pageData: AddonModLessonPageData,
  data: Record<string, unknown>,
  pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
) => void;

const CHECKS: Record<number, Check | undefined> = {
  [LESSON_PAGE_SHORTANSWER]: checkAnswerShort,
  [LESSON_PAGE_TRUEFALSE]: checkAnswerTruefalse,
  [LESSON_PAGE_MULTICHOICE]: checkAnswerMultichoice,
  [LESSON_PAGE_MATCHING]: checkAnswerMatching,
  [LESSON_PAGE_NUMERICAL]: checkAnswerNumerical,
  [LESSON_PAGE_ESSAY]: checkAnswerEssay,
};

const NO_ANSWER: Readonly<AddonModLessonJudgedAnswer> = {
  answerid: 0,
  noanswer: false,
  correctanswer: false,
  newpageid: 0,
  response: '',
  studentanswer: '',
  userresponse: '',
  feedback: '',
  buttons: [],
};

/**
 * Returns the same result as the site for an answer, or for the button of a content page, but without score and progress.
 */
export function judgePage(
  page: AddonModLessonJudgedPage,
  data: Record<string, unknown>,
  translate: (key: string) => string,
): AddonModLessonJudgedAnswer {
  const { lesson, pageData, pageIndex, jumps, earlierAttempts } = page;
  const { id, qtype } = pageData.page;
  const follow = (jumpTo: number): number => findShownPage(id, jumpTo, jumps, pageIndex);
  const check = CHECKS[qtype];
  if (!check) {
    return { ...NO_ANSWER, newpageid: follow(Number(data.jumpto)) };
  }
  const { maxattempts = 0 } = lesson;
  if (maxattempts && earlierAttempts >= maxattempts) {
    const newpageid = follow(LESSON_NEXTPAGE);

    return {
      ...NO_ANSWER,
      newpageid,
      feedback: translate('addon.mod_lesson.maximumnumberofattemptsreached'),
      buttons: makeButtons(id, newpageid, false),
    };
  }
  const result = { ...NO_ANSWER };
  check(lesson, pageData, data, pageIndex, result);
  if (result.noanswer) {
    return { ...result, newpageid: id, feedback: translate('addon.mod_lesson.noanswer') };
  }
  const isLast = earlierAttempts + 1 === maxattempts;
  const mustGoOn = isLast && !result.correctanswer && !result.newpageid;
  result.newpageid = follow(mustGoOn ? LESSON_NEXTPAGE : result.newpageid);
  const isWrong = !result.correctanswer && qtype !== LESSON_PAGE_ESSAY;
  const canTryAgain = !!lesson.review && isWrong && !isLast;
  const hasResponse = result.response.split(MULTIANSWER_DELIMITER).some(response => response.trim());
  if (hasResponse || lesson.feedback || canTryAgain) {
    const verdict = hasResponse ? '' : getVerdict(isWrong, qtype);
    result.feedback = writeFeedback(result, translate) + (verdict && `<p>${translate(verdict)}</p>`);
    result.buttons = makeButtons(id, result.newpageid, canTryAgain);
  }

  return result;
}

/** Returns the default response, if the teacher has written none. */
function getVerdict(isWrong: boolean, qtype: number): string {
  if (qtype === LESSON_PAGE_ESSAY) {
    return 'addon.mod_lesson.defaultessayresponse';
  }

  return isWrong ? 'addon.mod_lesson.thatsthewronganswer' : 'addon.mod_lesson.thatsthecorrectanswer';
}
