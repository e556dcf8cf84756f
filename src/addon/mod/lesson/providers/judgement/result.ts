import { LESSON_OTHER_ANSWERS } from '../../constants';
import type { AddonModLessonJudgement } from '../../records';
import type {
  AddonModLessonAnswerRecord,
  AddonModLessonPageData,
  AddonModLessonRecord,
} from '../../site-functions';

/** Has one answer of a page decide what comes of it. */
export function takeAnswer(
  result: AddonModLessonJudgement,
  { id, jumpto, response }: AddonModLessonAnswerRecord,
  isCorrect: boolean,
): void {
  Object.assign(result, { answerid: id, newpageid: jumpto, response, correctanswer: isCorrect });
}

/** The last answer of a page may stand for whatever the others leave out. */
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
