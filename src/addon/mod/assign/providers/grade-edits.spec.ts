import { hasGradeChanged, keepGradeEdits } from './grade-edits';
import type { AddonModAssignGradingView } from './views';

/** A form that was loaded with some values, and holds others by now. */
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
  // Who gets nothing has a grade.
  [{ grade: '' }, { grade: '0' }, true],
  [{}, { applyToAll: false }, true],
  [{}, { outcome: 2 }, true],
])('a grade that began as %o and is %o by now has changed: %s', (original, now, hasChanged) => {
  expect(hasGradeChanged(makeForm(original, now))).toBe(hasChanged);
});

it('what a grader has typed outlives a refresh, and what nobody has touched follows the site', () => {
  const now = makeForm({ grade: '8', applyToAll: false }, { outcome: 3 });
  keepGradeEdits(makeForm({}, { grade: '9', outcome: 2 }), now);

  expect(now.grade).toMatchObject({ grade: '9', applyToAll: false });
  expect(now.gradeInfo.outcomes[0].selectedId).toBe(2);
});
