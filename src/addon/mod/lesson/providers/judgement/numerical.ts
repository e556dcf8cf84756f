import type { AddonModLessonJudgement, AddonModLessonPagesIndex } from '../../records';
import type { AddonModLessonPageData, AddonModLessonRecord } from '../../site-functions';
import { isAnswerCorrect } from './jumps';
import { checkOtherAnswers, takeAnswer } from './result';

/** Compares a number with the expected numbers, or with ranges such as "1:4". The first match counts. */
export function checkAnswerNumerical(
  lesson: AddonModLessonRecord,
  pageData: AddonModLessonPageData,
  data: Record<string, unknown>,
  pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
): void {
  result.response = '';
  result.newpageid = 0;
  const typed = Number.parseFloat(String(data.answer));
  if (!Number.isFinite(typed)) {
    result.noanswer = true;

    return;
  }
  result.useranswer = result.userresponse = typed;
  result.studentanswer = String(typed);
  const found = pageData.answers.find(({ answer }) => {
    const [min, max = min] = answer.split(':').map(Number.parseFloat);

    return typed >= min && typed <= max;
  });
  if (found) {
    takeAnswer(result, found, isAnswerCorrect(lesson, pageData.page.id, found, pageIndex));
  }
  checkOtherAnswers(lesson, pageData, result);
}
