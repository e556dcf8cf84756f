import type { AddonModAssignGradingView } from './views';

type Value = string | number | boolean | undefined;
type Values = AddonModAssignGradingView['originalGrades'];

/** Whether a form holds something else than when it was loaded. */
export function hasGradeChanged(grading: AddonModAssignGradingView): boolean {
  const { outcomes, ...fields } = readGradeForm(grading);
  const { originalGrades } = grading;

  return (
    Object.entries(fields).some(([name, value]) =>
      isDifferent(value, originalGrades[name as keyof typeof fields]),
    ) || Object.entries(outcomes).some(([id, value]) => isDifferent(value, originalGrades.outcomes[id]))
  );
}

/** Puts what was changed in a form into one that was loaded again. */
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

/** What a form holds, in the same form as what it began with. */
export function readGradeForm({ grade: form, gradeInfo }: AddonModAssignGradingView): Values {
  const { grade, addAttempt, applyToAll } = form;
  const outcomes = Object.fromEntries(gradeInfo.outcomes.map(({ id, selectedId }) => [id, selectedId]));

  return { grade, addAttempt, applyToAll, outcomes };
}

/** The outcomes that aren't as the site has them. About the others, a grade says nothing. */
export function getChangedOutcomes({ gradeInfo }: AddonModAssignGradingView): Record<string, number> {
  const changed = gradeInfo.outcomes.filter(({ selectedId, savedId }) => selectedId !== savedId);

  return Object.fromEntries(changed.map(({ id, selectedId }) => [id, selectedId]));
}

/** "7.0" is 7. But no grade isn't 0 points. */
function isDifferent(a: Value, b: Value): boolean {
  return a !== b && (a === '' || b === '' || Number(a) !== Number(b));
}
