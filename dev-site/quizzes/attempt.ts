import type { SchoolAnswers } from '../questions/question';

export interface SchoolAttempt {
  id: number;
  cmid: number;
  /** The id of the quiz among all quizzes. */
  quizId: number;
  userId: number;
  /** How many its user has made with this one. */
  number: number;
  usageId: number;
  currentPage: number;
  state: 'inprogress' | 'overdue' | 'finished' | 'abandoned';
  /** Unix seconds. */
  timeStart: number;
  /** Unix seconds; 0 while it isn't over. */
  timeFinish: number;
  /** When something came from its user. */
  timeModified: number;
  /** The first one has the slot 1. */
  questions: AttemptQuestion[];
}

export interface AttemptQuestion {
  /** In the bank. */
  name: string;
  page: number;
  /** Information has none. */
  number?: number;
  sequence: number;
  /** Exactly what was sent last, by the names without prefix. */
  answers: SchoolAnswers;
  /** Exactly what was kept since then by itself. */
  saved?: SchoolAnswers;
  /** Whether the answer was checked, and the question waits for another try. */
  isChecked: boolean;
  isOver: boolean;
}
