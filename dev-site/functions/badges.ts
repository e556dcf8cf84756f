import {
  AddonBadgesAnswer,
  AddonBadgesBadgeRecord,
  AddonBadgesGetParams,
  GET_USER_BADGES,
} from '../../src/addon/badges/site-functions';
import { CallContext, Sent, UserFunctions } from '../call';
import { BADGES, SchoolBadge } from '../school/badges';
import { makeLargeBadges } from '../school/large';

/** In seconds. */
const DAY = 86400;

export const BADGE_FUNCTIONS: UserFunctions = {
  // The list for the whole site also contains the badges of courses: messages about them don't name the course.
  [GET_USER_BADGES]: ({ userid, courseid }: Sent<AddonBadgesGetParams>, context): AddonBadgesAnswer => ({
    badges: [...BADGES, ...(context.state.controls.isLarge ? makeLargeBadges(BADGES[0]) : [])]
      .filter(
        ({ userId, courseId }) =>
          userId === Number(userid) && (!Number(courseid) || courseId === Number(courseid)),
      )
      .map(badge => describeBadge(badge, context)),
    warnings: [],
  }),
};

function describeBadge(
  { userId: _userId, courseId, picture, issuedIn, expiresIn, ...badge }: SchoolBadge,
  { state, root }: CallContext,
): AddonBadgesBadgeRecord {
  return {
    ...badge,
    badgeurl:
      picture && state.files.describe(`/${courseId ?? 1}/badges/badgeimage/1/${picture}`, root).fileurl,
    dateissued: state.now() + issuedIn * DAY,
    dateexpire: expiresIn ? state.now() + expiresIn * DAY : null,
  };
}
