import {
  AVERAGEATTEMPT,
  FIRSTATTEMPT,
  GRADEAVERAGE,
  GRADEHIGHEST,
  GRADESCOES,
  GRADESUM,
  HIGHESTATTEMPT,
  LASTATTEMPT,
  MODEBROWSE,
  MODENORMAL,
  MODEREVIEW,
  SCORM_FORCEATTEMPT_ALWAYS,
  SCORM_FORCEATTEMPT_NO,
} from '../constants';
import type { AddonModScormEntryMode } from '../records';
import type { AddonModScormRecord } from '../site-functions';

const PLAYABLE_VERSION = 'SCORM_1.2';
/** Of `hidetoc`: the player has no table of contents. */
const TOC_DISABLED = 3;

const GRADE_METHODS = new Map([
  [GRADESCOES, 'addon.mod_scorm.gradescoes'],
  [GRADEHIGHEST, 'addon.mod_scorm.gradehighest'],
  [GRADEAVERAGE, 'addon.mod_scorm.gradeaverage'],
  [GRADESUM, 'addon.mod_scorm.gradesum'],
]);

const ATTEMPT_METHODS = new Map([
  [HIGHESTATTEMPT, 'addon.mod_scorm.highestattempt'],
  [AVERAGEATTEMPT, 'addon.mod_scorm.averageattempt'],
  [FIRSTATTEMPT, 'addon.mod_scorm.firstattempt'],
  [LASTATTEMPT, 'addon.mod_scorm.lastattempt'],
]);

export function isScormValidVersion({ version }: AddonModScormRecord): boolean {
  return version === PLAYABLE_VERSION;
}

/** Only what the site allows expressly. */
export function isScormDownloadable({ protectpackagedownloads }: AddonModScormRecord): boolean {
  return protectpackagedownloads === false;
}

/** A manifest names files that lie elsewhere on the site, and can't be downloaded with it. */
export function isValidPackageUrl(url: string): boolean {
  return !!url && !url.includes('imsmanifest.xml');
}

export function getPackageUrl({ packageurl, reference }: AddonModScormRecord): string {
  return packageurl || reference || '';
}

/** The key of the text that says why a package can't be played. Nothing where it can. */
export function isScormUnsupported(scorm: AddonModScormRecord): string | undefined {
  if (!isScormValidVersion(scorm)) {
    return 'addon.mod_scorm.errorinvalidversion';
  }
  if (!isScormDownloadable(scorm)) {
    return 'addon.mod_scorm.errornotdownloadable';
  }

  return isValidPackageUrl(getPackageUrl(scorm)) ? undefined : 'addon.mod_scorm.errorpackagefile';
}

export function displayTocInPlayer({ hidetoc }: AddonModScormRecord): boolean {
  return hidetoc !== TOC_DISABLED;
}

/**
 * What an entry leads to.
 *
 * @param attempt The number of the last one; 0 for none.
 * @param newAttempt Whether the user wants a new one.
 * @param incomplete Whether the last one isn't complete.
 */
export function determineAttemptAndMode(
  scorm: AddonModScormRecord,
  mode: string,
  attempt: number,
  newAttempt = false,
  incomplete = false,
): AddonModScormEntryMode {
  const { hidebrowse, forcenewattempt = SCORM_FORCEATTEMPT_NO, maxattempt = 0 } = scorm;
  if (mode === MODEBROWSE && !hidebrowse) {
    return attempt ? { mode, attempt, newAttempt } : { mode, attempt: 1, newAttempt: true };
  }
  if (forcenewattempt === SCORM_FORCEATTEMPT_ALWAYS) {
    return { mode: MODENORMAL, attempt: attempt + 1, newAttempt: true };
  }
  const isWanted = !attempt || (!incomplete && (forcenewattempt !== SCORM_FORCEATTEMPT_NO || newAttempt));
  if (isWanted && (!maxattempt || attempt < maxattempt)) {
    return { mode: MODENORMAL, attempt: attempt + 1, newAttempt: true };
  }

  return { mode: incomplete ? MODENORMAL : MODEREVIEW, attempt, newAttempt: isWanted };
}

/** -1 where the number of attempts isn't known. */
export function countAttemptsLeft({ maxattempt }: AddonModScormRecord, made: number | string): number {
  if (!maxattempt) {
    return Number.MAX_VALUE;
  }
  const count = parseInt(String(made), 10);

  return Number.isNaN(count) ? -1 : maxattempt - count;
}

/**
 * The grade of a package. Gives -1 where there is none.
 *
 * @param attempts Those on the site, by their numbers. An attempt without a grade has -1.
 */
export function calculateScormGrade(
  { whatgrade }: AddonModScormRecord,
  attempts: Record<number, { grade: number }> = {},
): number {
  const grades = Object.values(attempts).map(({ grade }) => grade);
  if (!grades.length) {
    return -1;
  }
  switch (whatgrade) {
    case FIRSTATTEMPT:
      return attempts[1]?.grade ?? -1;
    case LASTATTEMPT:
      return attempts[Math.max(...Object.keys(attempts).map(Number))].grade;
    case HIGHESTATTEMPT:
      return Math.max(0, ...grades);
    case AVERAGEATTEMPT:
      // An attempt without a grade counts like one with nothing right.
      return grades.every(grade => grade < 0)
        ? -1
        : Math.round(grades.reduce((sum, grade) => sum + Math.max(0, grade), 0) / grades.length);
    default:
      return -1;
  }
}

/** The key of the text that says where the grade comes from: of one attempt, or of several. */
export function getGradeMethodKey({
  maxattempt,
  grademethod,
  whatgrade,
}: AddonModScormRecord): string | undefined {
  return maxattempt === 1 ? GRADE_METHODS.get(grademethod!) : ATTEMPT_METHODS.get(whatgrade!);
}

/** The share of the highest grade in percent. Nothing where the package isn't graded like that. */
export function getPercentage(
  { grademethod, maxgrade = 0 }: AddonModScormRecord,
  grade: number,
): number | undefined {
  return grademethod !== GRADESCOES && maxgrade > 0 ? (grade / maxgrade) * 100 : undefined;
}
