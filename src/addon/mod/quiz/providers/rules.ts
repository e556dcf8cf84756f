import type { CoreQuestionData } from '@core/question/types';
import { convertToElement } from '@providers/utils/text/html';
import type { AddonModQuizAttemptRecord, AddonModQuizQuizData } from '../site-functions';

export const ATTEMPT_IN_PROGRESS = 'inprogress';
export const ATTEMPT_OVERDUE = 'overdue';
export const ATTEMPT_FINISHED = 'finished';
export const ATTEMPT_ABANDONED = 'abandoned';

/** Sites treat smaller grades as 0. */
const SMALLEST_GRADE = 0.000005;

export function isAttemptFinished(state: string): boolean {
  return [ATTEMPT_FINISHED, ATTEMPT_ABANDONED].includes(state);
}

/** The deadline for submitting an attempt, in Unix seconds; 0 if there is none. */
export function getAttemptDueDate(
  { timelimit, timeclose, graceperiod = 0 }: AddonModQuizQuizData,
  { state, timestart }: AddonModQuizAttemptRecord,
): number {
  const ends = [timelimit && timestart + timelimit, timeclose].filter(end => !!end) as number[];
  if (!ends.length || isAttemptFinished(state)) {
    return 0;
  }

  return Math.min(...ends) + (state === ATTEMPT_OVERDUE ? graceperiod : 0);
}

/** When the time for answering an attempt ends, whatever its state: Unix seconds, or 0. */
export function getEndOfTime(quiz: AddonModQuizQuizData, attempt: AddonModQuizAttemptRecord): number {
  return getAttemptDueDate(quiz, { ...attempt, state: ATTEMPT_IN_PROGRESS });
}

/** Whether an attempt is over, or will be before the next autosave. */
export function isAttemptTimeNearlyOver(
  quiz: AddonModQuizQuizData,
  attempt: AddonModQuizAttemptRecord,
): boolean {
  if (attempt.state !== ATTEMPT_IN_PROGRESS) {
    return true;
  }
  const dueDate = getAttemptDueDate(quiz, attempt);

  return dueDate > 0 && Math.round(Date.now() / 1000) + (quiz.autosaveperiod ?? 0) >= dueDate;
}

/** The number of decimals of marks. */
export function getGradeDecimals({
  questiondecimalpoints = -1,
  decimalpoints,
}: AddonModQuizQuizData): number {
  return questiondecimalpoints === -1 ? decimalpoints : questiondecimalpoints;
}

export function quizHasGrades({ grade, sumgrades }: AddonModQuizQuizData): boolean {
  return grade >= SMALLEST_GRADE && (sumgrades ?? 0) >= SMALLEST_GRADE;
}

/** Whether the user can't return to earlier pages. */
export function isNavigationSequential({ navmethod }: AddonModQuizQuizData): boolean {
  return navmethod === 'sequential';
}

/** Whether another question must be answered first. */
export function isQuestionBlocked({ html }: CoreQuestionData): boolean {
  return !!convertToElement(html).querySelector('.mod_quiz-blocked_question_warning');
}

/** The text with a question's marks, as HTML. */
export function getQuestionMarkFromHtml(html: string): string | undefined {
  return convertToElement(html).querySelector('.grade')?.innerHTML;
}

/** The numbers of all pages, starting at 0. */
export function getPagesFromLayout(layout: string): number[] {
  return splitLayout(layout).map((_slots, page) => page);
}

/** The numbers of the pages that contain the given questions. */
export function getPagesOfSlots(layout: string, slots: readonly number[]): number[] {
  return splitLayout(layout).flatMap((own, page) => (own.some(slot => slots.includes(slot)) ? page : []));
}

/** The slots on each page. */
function splitLayout(layout: string): number[][] {
  return layout
    .split(/(?:^|,)0(?:,|$)/)
    .map(page => page.split(',').filter(Boolean).map(Number))
    .filter(slots => slots.length);
}
