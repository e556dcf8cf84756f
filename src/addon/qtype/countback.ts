import type { CoreQuestionData } from '@core/question/types';

/** Returns the behaviour for questions with several parts: if several tries are allowed, the parts are counted one by one. */
export function countBack(_question: CoreQuestionData, behaviour: string): string {
  return behaviour === 'interactive' ? 'interactivecountback' : behaviour;
}
