import { getGradeEdits, hasGradeChanged, keepGradeEdits } from './grade-edits';
import type { AddonModAssignGradingView } from './views';

/** A form with its original and its current values. */
function makeForm(
  original: Partial<AddonModAssignGradingView['originalGrades']>,
  { outcome = 1, ...now }: Partial<AddonModAssignGradingView['grade']> & { outcome?: number } = {},
): AddonModAssignGradingView {
  const before = { grade: '7', addAttempt: false, applyToAll: true, outcomes: { a: 1 }, ...original };

  return {
    grade: { ...before, ...now },
    gradeInfo: { outcomes: [{ id: 'a', selectedId: outcome }] },
    originalGrades: before,
  } as unknown as AddonModAssignGradingView;
}

it.each([
  [{}, {}, false],
  [{}, { grade: '7.0' }, false],
  [{}, { grade: '7,5' }, true],
  // 0 points are also a grade.
  [{ grade: '' }, { grade: '0' }, true],
  [{}, { applyToAll: false }, true],
  [{}, { outcome: 2 }, true],
])('a grade that was %o and is now %o has changed: %s', (original, now, hasChanged) => {
  expect(hasGradeChanged(makeForm(original, now))).toBe(hasChanged);
});

it('after a refresh, fields that the grader has changed are kept, and the others are updated', () => {
  const now = makeForm({ grade: '8', applyToAll: false }, { outcome: 3 });
  keepGradeEdits(getGradeEdits(makeForm({}, { grade: '9', outcome: 2 })), now);

  expect(now.grade).toMatchObject({ grade: '9', applyToAll: false });
  expect(now.gradeInfo.outcomes[0].selectedId).toBe(2);
});
