import type { AddonModQuizQuestion, AddonModQuizQuizData } from '../site-functions';
import { getQuestionMarkFromHtml, isQuestionBlocked } from './rules';

/** A question as its card shows it. */
export interface AddonModQuizShownQuestion extends AddonModQuizQuestion {
  /** HTML. */
  readableMark?: string;
}

/** Makes the questions of a page ready for their cards. */
export function makeShownQuestions(
  { preferredbehaviour }: AddonModQuizQuizData,
  questions: readonly AddonModQuizQuestion[],
): AddonModQuizShownQuestion[] {
  return questions.map(question => ({
    ...question,
    preferredBehaviour: preferredbehaviour,
    readableMark: getQuestionMarkFromHtml(question.html),
    // It says only what has to be answered first.
    ...(isQuestionBlocked(question) && { type: 'description' }),
  }));
}
