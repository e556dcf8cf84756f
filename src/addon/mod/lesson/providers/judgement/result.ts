import { LESSON_OTHER_ANSWERS } from '../../constants';
import type { AddonModLessonJudgement } from '../../records';
import type {
  AddonModLessonAnswerRecord,
  AddonModLessonPageData,
  AddonModLessonRecord,
} from '../../site-functions';

/** Sets the result to that of the given answer. */
export function takeAnswer(
  result: AddonModLessonJudgement,
  { id, jumpto, response }: AddonModLessonAnswerRecord,
  isCorrect: boolean,
): void {
  Object.assign(result, { answerid: id, newpageid: jumpto, response, correctanswer: isCorrect });
}

/** If no answer matches, the last one may be marked as the answer for all other texts. */
export function checkOtherAnswers(
  { custom }: AddonModLessonRecord,
  { answers }: AddonModLessonPageData,
  result: AddonModLessonJudgement,
): void {
  const last = answers.at(-1);
  if (!result.answerid && last?.answer?.includes(LESSON_OTHER_ANSWERS)) {
    takeAnswer(result, last, custom ? last.score > 0 : result.correctanswer);
  }
}
