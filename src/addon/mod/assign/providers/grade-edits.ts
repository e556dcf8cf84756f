import type { AddonModAssignGradingView } from './views';

type Value = string | number | boolean | undefined;
type Values = AddonModAssignGradingView['originalGrades'];

/** The values that a grader has changed in the form. */
export interface AddonModAssignGradeEdits {
  fields: Partial<Omit<Values, 'outcomes'>>;
  outcomes: Values['outcomes'];
}

export function hasGradeChanged(grading: AddonModAssignGradingView): boolean {
  const { fields, outcomes } = getGradeEdits(grading);

  return Object.keys({ ...fields, ...outcomes }).length > 0;
}

export function getGradeEdits(grading: AddonModAssignGradingView): AddonModAssignGradeEdits {
  const { outcomes, ...fields } = readGradeForm(grading);
  const { outcomes: originalOutcomes, ...originalFields } = grading.originalGrades;

  return {
    fields: pickChanged(fields, originalFields),
    outcomes: pickChanged(outcomes, originalOutcomes) as Values['outcomes'],
  };
}

/** Copies changed values to a form that was loaded again. */
export function keepGradeEdits(
  { fields, outcomes }: AddonModAssignGradeEdits,
  now: AddonModAssignGradingView,
): void {
  Object.assign(now.grade, fields);
  for (const outcome of now.gradeInfo.outcomes) {
    outcome.selectedId = outcomes[outcome.id] ?? outcome.selectedId;
  }
}

/** The form's values, in the same format as the initial ones. */
export function readGradeForm({ grade: form, gradeInfo }: AddonModAssignGradingView): Values {
  const { grade, addAttempt, applyToAll } = form;
  const outcomes = Object.fromEntries(gradeInfo.outcomes.map(({ id, selectedId }) => [id, selectedId]));

  return { grade, addAttempt, applyToAll, outcomes };
}

/** The outcomes whose values differ from the site's. The others aren't sent. */
export function getChangedOutcomes({ gradeInfo }: AddonModAssignGradingView): Record<string, number> {
  const changed = gradeInfo.outcomes.filter(({ selectedId, savedId }) => selectedId !== savedId);

  return Object.fromEntries(changed.map(({ id, selectedId }) => [id, selectedId]));
}

function pickChanged<T extends Record<string, Value>>(
  values: T,
  originals: Record<string, Value>,
): Partial<T> {
  const changed = Object.entries(values).filter(([name, value]) => isDifferent(value, originals[name]));

  return Object.fromEntries(changed) as Partial<T>;
}

/** "7.0" equals 7. But no grade differs from 0 points. */
function isDifferent(a: Value, b: Value): boolean {
  return a !== b && (a === '' || b === '' || Number(a) !== Number(b));
}
