import type { SchoolAnswers } from '../questions/question';

export interface SchoolAttempt {
  id: number;
  cmid: number;
  /** The id of the quiz among all quizzes. */
  quizId: number;
  userId: number;
  /** The number among the user's attempts at this quiz. */
  number: number;
  usageId: number;
  currentPage: number;
  state: 'inprogress' | 'overdue' | 'finished' | 'abandoned';
  /** Unix seconds. */
  timeStart: number;
  /** Unix seconds; 0 while the attempt is open. */
  timeFinish: number;
  /** When the user last sent something, or the site ended it, in Unix seconds. */
  timeModified: number;
  /** The first one has the slot 1. */
  questions: AttemptQuestion[];
}

export interface AttemptQuestion {
  /** The name in the question bank. */
  name: string;
  page: number;
  /** Questions of the type "information" have no number. */
  number?: number;
  sequence: number;
  /** Exactly what was submitted last, by the names without prefix. */
  answers: SchoolAnswers;
  /** Exactly what was saved automatically since then. */
  saved?: SchoolAnswers;
  /** Whether the answer was checked, and the user can try again. */
  isChecked: boolean;
  isOver: boolean;
}
