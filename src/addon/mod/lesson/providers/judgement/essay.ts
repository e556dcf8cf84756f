import { htmlIsBlank } from '@providers/utils/text/html';
import type { AddonModLessonJudgement, AddonModLessonPagesIndex } from '../../records';
import type { AddonModLessonPageData, AddonModLessonRecord } from '../../site-functions';
import { takeAnswer } from './result';

/** The field of the form in which people write it. */
const TEXT = 'answer[text]';

/** Only a teacher can say whether it is right. */
export function checkAnswerEssay(
  _lesson: AddonModLessonRecord,
  { answers: [answer] }: AddonModLessonPageData,
  data: Record<string, unknown>,
  _pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
): void {
  const text = String(data[TEXT] ?? '');
  // Once a teacher has read it, there is no field any more, and its author only goes on.
  if (TEXT in data && htmlIsBlank(text.trim())) {
    result.noanswer = true;

    return;
  }
  if (answer) {
    takeAnswer(result, answer, false);
  }
  result.studentanswer = result.userresponse = text;
}
