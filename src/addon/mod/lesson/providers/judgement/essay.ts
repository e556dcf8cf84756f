import { htmlIsBlank } from '@providers/utils/text/html';
import type { AddonModLessonJudgement, AddonModLessonPagesIndex } from '../../records';
import type { AddonModLessonPageData, AddonModLessonRecord } from '../../site-functions';
import { takeAnswer } from './result';

/** The name of the form field for the text. */
const TEXT = 'answer[text]';

/** Essays can only be graded by a teacher. */
export function checkAnswerEssay(
  _lesson: AddonModLessonRecord,
  { answers: [answer] }: AddonModLessonPageData,
  data: Record<string, unknown>,
  _pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
): void {
  const text = String(data[TEXT] ?? '');
  // When a teacher has graded the essay, the form has no text field, and the user can only continue.
  if (TEXT in data && htmlIsBlank(text.trim())) {
    result.noanswer = true;

    return;
  }
  if (answer) {
    takeAnswer(result, answer, false);
  }
  result.studentanswer = result.userresponse = text;
}
