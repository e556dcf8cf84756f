import type { CoreGradesFormattedTableColumn } from './providers/helper';

/** Translation keys for the columns of a grade report. */
export const TITLES: Record<CoreGradesFormattedTableColumn['name'], string> = {
  gradeitem: 'core.grades.gradeitem',
  weight: 'core.grades.weight',
  grade: 'core.grades.grade',
  range: 'core.grades.range',
  percentage: 'core.grades.percentage',
  lettergrade: 'core.grades.lettergrade',
  rank: 'core.grades.rank',
  average: 'core.grades.average',
  feedback: 'core.grades.feedback',
  contributiontocoursetotal: 'core.grades.contributiontocoursetotal',
};
