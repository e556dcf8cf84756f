import type { AddonModAssignGradingView } from './views';

type Value = string | number | boolean | undefined;
type Values = AddonModAssignGradingView['originalGrades'];

/** Whether the form's values differ from those that were loaded. */
export function hasGradeChanged(grading: AddonModAssignGradingView): boolean {
  const { outcomes, ...fields } = readGradeForm(grading);
  const { originalGrades } = grading;

  return (
    Object.entries(fields).some(([name, value]) =>
      isDifferent(value, originalGrades[name as keyof typeof fields]),
    ) || Object.entries(outcomes).some(([id, value]) => isDifferent(value, originalGrades.outcomes[id]))
  );
}

/** Copies changed values to a form that was loaded again. */
export function keepGradeEdits(before: AddonModAssignGradingView, now: AddonModAssignGradingView): void {
  const { originalGrades } = before;
  for (const name of ['grade', 'addAttempt', 'applyToAll'] as const) {
    if (isDifferent(before.grade[name], originalGrades[name])) {
      Object.assign(now.grade, { [name]: before.grade[name] });
    }
  }
  for (const { id, selectedId } of before.gradeInfo.outcomes) {
    const outcome = now.gradeInfo.outcomes.find(one => one.id === id);
    if (outcome && isDifferent(selectedId, originalGrades.outcomes[id])) {
      outcome.selectedId = selectedId;
    }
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

/** "7.0" equals 7. But no grade differs from 0 points. */
function isDifferent(a: Value, b: Value): boolean {
  return a !== b && (a === '' || b === '' || Number(a) !== Number(b));
}
