import { clone } from '@providers/utils/utils/clone';
import { MULTIANSWER_DELIMITER } from '../../constants';
import type { AddonModLessonJudgement, AddonModLessonPagesIndex } from '../../records';
import type {
  AddonModLessonAnswerRecord,
  AddonModLessonPageData,
  AddonModLessonRecord,
} from '../../site-functions';
import { isAnswerCorrect } from './jumps';
import { takeAnswer } from './result';

/** Checks the answer to a page on which one option can be selected. */
export function checkAnswerTruefalse(
  lesson: AddonModLessonRecord,
  { page, answers }: AddonModLessonPageData,
  data: Record<string, unknown>,
  pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
): void {
  const chosen = Number(data.answerid);
  if (!chosen) {
    result.noanswer = true;

    return;
  }
  const answer = answers.find(({ id }) => id === chosen);
  if (answer) {
    takeAnswer(result, answer, isAnswerCorrect(lesson, page.id, answer, pageIndex));
    result.studentanswer = result.userresponse = answer.answer;
  }
  result.answerid = chosen;
}

/**
 * If several options can be selected, all correct ones and no others have to be. Otherwise the first wrong one decides
 * the result.
 */
export function checkAnswerMultichoice(
  lesson: AddonModLessonRecord,
  pageData: AddonModLessonPageData,
  data: Record<string, unknown>,
  pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
): void {
  if (!pageData.page.qoption) {
    checkAnswerTruefalse(lesson, pageData, data, pageIndex, result);

    return;
  }
  const ids = getUserResponseMultichoice(data);
  const answers = getUsedAnswersMultichoice(pageData);
  const chosen = answers.filter(({ id }) => Array.isArray(ids) && ids.includes(id));
  if (!chosen.length) {
    result.noanswer = true;

    return;
  }
  const isRight = (answer: AddonModLessonAnswerRecord): boolean =>
    isAnswerCorrect(lesson, pageData.page.id, answer, pageIndex);
  const right = answers.filter(isRight);
  const isCorrect = chosen.every(isRight) && chosen.length === right.length;
  const deciding = isCorrect ? right[0] : [...chosen, ...answers].find(answer => !isRight(answer));
  if (deciding) {
    takeAnswer(result, deciding, isCorrect);
  }
  result.response = chosen.map(({ response }) => response).join(MULTIANSWER_DELIMITER);
  result.studentanswer = chosen.map(({ answer }) => answer).join(MULTIANSWER_DELIMITER);
  result.userresponse = chosen.map(({ id }) => id).join();
}

/** Returns the answers that the teacher hasn't left empty. */
export function getUsedAnswersMultichoice({ answers }: AddonModLessonPageData): AddonModLessonAnswerRecord[] {
  return clone(answers).filter(({ answer }) => answer !== '');
}

/** Returns the ids of the selected answers. They are the value of a list, or part of the names of the fields. */
export function getUserResponseMultichoice(data: Record<string, unknown>): unknown {
  if (data.answer) {
    return Array.isArray(data.answer) ? data.answer.map(id => Number.parseInt(id, 10)) : data.answer;
  }

  return Object.keys(data).flatMap(name => {
    const [, id] = /^answer\[(\d+)\]/.exec(name) ?? [];

    return id ? Number.parseInt(id, 10) : [];
  });
}

/** Returns the selected response for each item, by the item's id. */
export function getUserResponseMatching(data: Record<string, unknown>): Record<string, string> {
  if (data.response) {
    return data.response as Record<string, string>;
  }

  return Object.fromEntries(
    Object.entries(data).flatMap(([name, value]) => {
      const [, id] = /^response\[(\d+)\]/.exec(name) ?? [];

      return id ? [[id, value as string]] : [];
    }),
  );
}
