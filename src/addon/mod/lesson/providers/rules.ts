import { LESSON_CLUSTERJUMP, LESSON_EOL, LESSON_UNSEENBRANCHPAGE } from '../constants';
import type { AddonModLessonJumpsIndex } from '../records';
import type {
  AddonModLessonAccessInfo,
  AddonModLessonPreventReason,
  AddonModLessonRecord,
} from '../site-functions';

/** The times between which a lesson is open matter more than anything else. */
const TIMES = ['lessonopen', 'lessonclosed'];
const PASSWORD = 'passwordprotectedlesson';

/**
 * The reason to tell people why they can't play a lesson.
 *
 * @param ignorePassword Whether they have given it.
 * @param isReview Whether they only look at a retake that is over.
 */
export function getPreventAccessReason(
  info?: Partial<AddonModLessonAccessInfo>,
  ignorePassword = false,
  isReview = false,
): AddonModLessonPreventReason | undefined {
  const reasons = (info?.preventaccessreasons ?? []).filter(
    ({ reason }) => !(ignorePassword && reason === PASSWORD) && !(isReview && reason === 'noretake'),
  );

  return (
    reasons.find(({ reason }) => TIMES.includes(reason)) ??
    reasons.findLast(({ reason }) => reason === PASSWORD) ??
    reasons[0]
  );
}

export function isPasswordProtected(info?: Partial<AddonModLessonAccessInfo>): boolean {
  return !!info?.preventaccessreasons?.some(({ reason }) => reason === PASSWORD);
}

/** Whether the user has left a retake, and can go on with it. */
export function leftDuringTimed(info?: Partial<AddonModLessonAccessInfo>): boolean {
  return !!info?.lastpageseen && info.lastpageseen !== LESSON_EOL && !!info.leftduringtimedsession;
}

export function isLessonOffline({ allowofflineattempts }: AddonModLessonRecord): boolean {
  return !!allowofflineattempts;
}

/** Whether some ways through a lesson don't open for teachers, who have no retake of their own. */
export function lessonDisplayTeacherWarning(jumps?: AddonModLessonJumpsIndex): boolean {
  return Object.values(jumps ?? {}).some(
    page => LESSON_CLUSTERJUMP in page || LESSON_UNSEENBRANCHPAGE in page,
  );
}
