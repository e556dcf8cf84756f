import type { AddonModScormRecord } from '../site-functions';
import {
  calculateScormGrade,
  countAttemptsLeft,
  determineAttemptAndMode,
  getGradeMethodKey,
  isScormUnsupported,
} from './rules';

const makeScorm = (settings: Partial<AddonModScormRecord>): AddonModScormRecord => ({
  id: 1,
  course: 1,
  coursemodule: 1,
  name: '',
  ...settings,
});

describe('the attempt and mode when an entry is opened', () => {
  const BROWSE = 'browse';
  const NORMAL = 'normal';

  it.each([
    [{}, BROWSE, 0, false, false, [BROWSE, 1, true]],
    [{}, BROWSE, 2, false, false, [BROWSE, 2, false]],
    [{ hidebrowse: 1 }, BROWSE, 2, false, false, ['review', 2, false]],
    [{ forcenewattempt: 2, maxattempt: 3 }, NORMAL, 3, false, true, [NORMAL, 4, true]],
    [{ maxattempt: 1 }, NORMAL, 0, false, false, [NORMAL, 1, true]],
    [{}, NORMAL, 2, true, true, [NORMAL, 2, false]],
    [{ forcenewattempt: 1, maxattempt: 2 }, NORMAL, 2, false, false, ['review', 2, true]],
    [{ forcenewattempt: 1 }, NORMAL, 2, false, false, [NORMAL, 3, true]],
    [{}, NORMAL, 2, true, false, [NORMAL, 3, true]],
  ])(
    '%j, %s, attempt %i, a new one requested: %s, incomplete: %s: %j',
    (settings, wish, last, newWished, incomplete, [mode, attempt, newAttempt]) => {
      expect(determineAttemptAndMode(makeScorm(settings), wish, last, newWished, incomplete)).toEqual({
        mode,
        attempt,
        newAttempt,
      });
    },
  );
});

it.each([
  [2, { 1: 50, 2: 80, 3: -1 }, 50],
  [3, { 1: 50, 2: 80, 3: -1 }, -1],
  [0, { 1: 50, 2: 80, 3: -1 }, 80],
  [1, { 1: 50, 2: 80, 3: -1 }, 43],
  [1, { 1: -1 }, -1],
  [2, { 2: 70 }, -1],
  [3, { 2: 70 }, 70],
  [0, {}, -1],
])('by method %i, attempts with the grades %j result in %i', (whatgrade, grades, grade) => {
  const attempts = Object.fromEntries(
    Object.entries(grades).map(([number, value]) => [number, { grade: value }]),
  );
  expect(calculateScormGrade(makeScorm({ whatgrade }), attempts)).toBe(grade);
});

it('calculates how many attempts are left', () => {
  expect([
    countAttemptsLeft(makeScorm({ maxattempt: 3 }), '5'),
    countAttemptsLeft(makeScorm({ maxattempt: 3 }), 'many'),
    countAttemptsLeft(makeScorm({ maxattempt: 0 }), 5),
  ]).toEqual([-2, -1, Number.MAX_VALUE]);
});

it('names the grading method for one attempt, or for several', () => {
  const methods = { grademethod: 0, whatgrade: 3 };
  expect([
    getGradeMethodKey(makeScorm({ ...methods, maxattempt: 1 })),
    getGradeMethodKey(makeScorm({ ...methods, maxattempt: 0 })),
  ]).toEqual(['addon.mod_scorm.gradescoes', 'addon.mod_scorm.lastattempt']);
});

it.each([
  [{}, undefined],
  [{ version: 'SCORM_1.3' }, 'addon.mod_scorm.errorinvalidversion'],
  [{ protectpackagedownloads: undefined }, 'addon.mod_scorm.errornotdownloadable'],
  [{ packageurl: '' }, 'addon.mod_scorm.errorpackagefile'],
  [{ packageurl: 'https://school.example/a/imsmanifest.xml' }, 'addon.mod_scorm.errorpackagefile'],
])('a package with %j is refused with %s', (settings, objection) => {
  const good = {
    version: 'SCORM_1.2',
    protectpackagedownloads: false,
    packageurl: 'https://school.example/a.zip',
  };
  expect(isScormUnsupported(makeScorm({ ...good, ...settings }))).toBe(objection);
});
