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
/** The value of `hidetoc` for a player without a table of contents. */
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

/** Whether the package can be downloaded. The site has to allow it explicitly. */
export function isScormDownloadable({ protectpackagedownloads }: AddonModScormRecord): boolean {
  return protectpackagedownloads === false;
}

/** Whether the address is that of a package. A manifest can't be downloaded with the files that it names. */
export function isValidPackageUrl(url: string): boolean {
  return !!url && !url.includes('imsmanifest.xml');
}

export function getPackageUrl({ packageurl, reference }: AddonModScormRecord): string {
  return packageurl || reference || '';
}

/** Returns the translation key of the reason why a package can't be played, or undefined if it can. */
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
 * Decides which attempt is opened, and how.
 *
 * @param attempt The number of the last attempt; 0 if there is none.
 * @param newAttempt Whether the user has asked for a new attempt.
 * @param incomplete Whether the last attempt is incomplete.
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

/** Returns -1 if the number of made attempts is unknown. */
export function countAttemptsLeft({ maxattempt }: AddonModScormRecord, made: number | string): number {
  if (!maxattempt) {
    return Number.MAX_VALUE;
  }
  const count = parseInt(String(made), 10);

  return Number.isNaN(count) ? -1 : maxattempt - count;
}

/**
 * Returns the grade of a package, or -1 if there is none.
 *
 * @param attempts The grades of the attempts on the site, by number. -1 if an attempt has no grade.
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
      // An attempt without a grade counts as 0.
      return grades.every(grade => grade < 0)
        ? -1
        : Math.round(grades.reduce((sum, grade) => sum + Math.max(0, grade), 0) / grades.length);
    default:
      return -1;
  }
}

/** Returns the translation key of the method by which the grade is calculated. */
export function getGradeMethodKey({
  maxattempt,
  grademethod,
  whatgrade,
}: AddonModScormRecord): string | undefined {
  return maxattempt === 1 ? GRADE_METHODS.get(grademethod!) : ATTEMPT_METHODS.get(whatgrade!);
}

/** Returns the percentage of the highest grade, or undefined if the package isn't graded like that. */
export function getPercentage(
  { grademethod, maxgrade = 0 }: AddonModScormRecord,
  grade: number,
): number | undefined {
  return grademethod !== GRADESCOES && maxgrade > 0 ? (grade / maxgrade) * 100 : undefined;
}
