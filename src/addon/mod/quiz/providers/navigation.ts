import { getStateOrUnknown } from '@core/question/providers/states';
import type { AddonModQuizQuestion } from '../site-functions';

/** A question in the list through which people move in an attempt. */
export interface AddonModQuizNavigationEntry {
  page: number;
  slot: number;
  /** Information has none. */
  number?: number;
  /** In words. */
  status?: string;
  stateClass: string;
}

/** What somebody has chosen in the list. */
export interface AddonModQuizNavigationChoice {
  /** -1 for the summary. */
  page?: number;
  slot?: number;
  /** Whether the review shows all questions from now on, or one page of them again. */
  isModeSwitched?: boolean;
}

export function makeNavigation(questions: readonly AddonModQuizQuestion[]): AddonModQuizNavigationEntry[] {
  return questions.map(({ page, slot, number, status, state }) => ({
    page,
    slot,
    number,
    status,
    stateClass: getStateOrUnknown(state).class,
  }));
}
