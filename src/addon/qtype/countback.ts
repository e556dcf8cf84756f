import type { CoreQuestionData } from '@core/question/types';

/** Where several tries are allowed, questions with several parts count how often each part was right. */
export function countBack(_question: CoreQuestionData, behaviour: string): string {
  return behaviour === 'interactive' ? 'interactivecountback' : behaviour;
}
