import { getStateOrUnknown } from '@core/question/providers/states';
import type { AddonModQuizQuestion } from '../site-functions';

/** A question in the navigation list of an attempt. */
export interface AddonModQuizNavigationEntry {
  page: number;
  slot: number;
  /** Missing for information texts. */
  number?: number;
  /** In words. */
  status?: string;
  stateClass: string;
}

/** The user's choice in the list. */
export interface AddonModQuizNavigationChoice {
  /** -1 for the summary. */
  page?: number;
  slot?: number;
  /** Whether to switch the review between all questions and single pages. */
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
