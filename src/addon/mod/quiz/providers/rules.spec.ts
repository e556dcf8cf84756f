import type { AddonModQuizAttemptRecord, AddonModQuizQuizData } from '../site-functions';
import {
  getAttemptDueDate,
  getGradeDecimals,
  getPagesFromLayout,
  getPagesOfSlots,
  isAttemptTimeNearlyOver,
} from './rules';

it.each([
  ['1,2,0,3,0', [0, 1]],
  ['1,0,10,20,0,3', [0, 1, 2]],
  ['', []],
])('reads the pages of "%s"', (layout, pages) => {
  expect(getPagesFromLayout(layout)).toEqual(pages);
});

it('finds the pages of questions', () => {
  expect(getPagesOfSlots('1,2,0,10,0,3,0', [2, 3])).toEqual([0, 2]);
});

it.each([
  [{ timelimit: 60, timeclose: 500 }, 'inprogress', 160],
  [{ timelimit: 600, timeclose: 500 }, 'inprogress', 500],
  [{ timelimit: 60, timeclose: 0, graceperiod: 30 }, 'overdue', 190],
  [{ timelimit: 60 }, 'finished', 0],
  [{ timelimit: 0, timeclose: 0 }, 'inprogress', 0],
])('an attempt with %o that is %s ends at %i', (quiz, state, end) => {
  const attempt = { state, timestart: 100 } as AddonModQuizAttemptRecord;
  expect(getAttemptDueDate(quiz as AddonModQuizQuizData, attempt)).toBe(end);
});

it.each([
  ['inprogress', 60, 30, true],
  ['inprogress', 20, 30, false],
  ['inprogress', 60, undefined, false],
  ['overdue', 0, undefined, true],
])('whether an attempt that is %s is over before it is saved', (state, autosaveperiod, left, isOver) => {
  const timestart = Math.round(Date.now() / 1000);
  const quiz = { autosaveperiod, timelimit: left } as AddonModQuizQuizData;
  expect(isAttemptTimeNearlyOver(quiz, { state, timestart } as AddonModQuizAttemptRecord)).toBe(isOver);
});

it.each([
  [undefined, 2],
  [-1, 2],
  [0, 0],
])('shows marks with the quiz’s decimals, if there are any: %s', (questiondecimalpoints, decimals) => {
  const quiz = { decimalpoints: 2, questiondecimalpoints } as AddonModQuizQuizData;
  expect(getGradeDecimals(quiz)).toBe(decimals);
});
