import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import { ignoreRefusal } from '@providers/utils/utils/errors';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignGradeRecord,
  AddonModAssignSubmissionStatusRecord,
} from '../site-functions';
import type { AddonModAssignProvider } from './assign';
import type { AddonModAssignHelperProvider } from './helper';
import type { AddonModAssignOfflineGradeRecord } from './offline';
import {
  MARKING_WORKFLOW_STATE_RELEASED,
  NO_GRADE,
  getSubmissionObjectFromAttempt,
  isSameAttempt,
  readPoints,
} from './rules';

/** How long a site may take to give a grade to a whole team, in seconds. */
export const AT_ONCE = 10;

/** Whose work, and for which assignment. */
export interface AddonModAssignWorkPlace {
  assignid: number;
  courseid: number;
  /** Whoever hands in, or is graded. */
  userid: number;
}

export interface AddonModAssignTeamGrade extends AddonModAssignGradeRecord {
  /** In the marking workflow. Absent where the site doesn't tell. */
  state?: string;
}

/**
 * The assignment that some work is for. Where it is gone from its course, an empty one: the site has the last word then, and
 * the author gets the work back.
 */
export async function findAssignment(
  assigns: AddonModAssignProvider,
  { assignid, courseid }: AddonModAssignWorkPlace,
  siteId: string,
  preSets: CoreSiteRequestPreSets = {},
): Promise<AddonModAssignAssignmentRecord> {
  try {
    return await assigns.records.find(courseid, 'id', assignid, siteId, preSets);
  } catch (error) {
    if (error) {
      throw error;
    }

    return { id: assignid, course: courseid, name: '' } as AddonModAssignAssignmentRecord;
  }
}

/**
 * The status of a submission with a grade that isn't released. Sites leave that out, also for who has given it: only the list of
 * all grades has it then. Nothing tells the feedback.
 */
export async function addUnreleasedGrade(
  assigns: AddonModAssignProvider,
  assign: AddonModAssignAssignmentRecord,
  status: AddonModAssignSubmissionStatusRecord,
  userId: number,
  isFresh: boolean,
  siteId: string,
): Promise<AddonModAssignSubmissionStatusRecord> {
  if (status.feedback || !assign.markingworkflow) {
    return status;
  }
  const grades = await assigns.getAssignmentGrades(assign.id, isFresh, siteId).catch(ignoreRefusal);
  const attempt = getSubmissionObjectFromAttempt(assign, status.lastattempt)?.attemptnumber ?? -1;
  const grade = grades?.find(
    ({ userid, attemptnumber }) => userid === userId && isSameAttempt(attemptnumber, attempt),
  );

  // Without points there may be words.
  return grade ? { ...status, feedback: { grade, gradeddate: grade.timemodified } } : status;
}

/** The ids of the others in a user's team. All who have none of their own are one together. */
export async function findTeam(
  assigns: AddonModAssignProvider,
  helper: AddonModAssignHelperProvider,
  place: AddonModAssignWorkPlace,
  siteId: string,
): Promise<number[]> {
  const assign = await findAssignment(assigns, place, siteId);
  if (!assign.teamsubmission) {
    return [];
  }
  const participants = await helper.getParticipants(assign, 0, false, siteId);
  const user = participants.find(({ id }) => id === place.userid);

  return participants
    .filter(other => user && other !== user && (other.groupid || 0) === (user.groupid || 0))
    .map(({ id }) => id);
}

/** The grades of the others in a user's team. */
export async function findTeamGrades(
  assigns: AddonModAssignProvider,
  helper: AddonModAssignHelperProvider,
  place: AddonModAssignWorkPlace,
  isFresh: boolean,
  siteId: string,
): Promise<AddonModAssignTeamGrade[]> {
  const { markingworkflow } = await findAssignment(assigns, place, siteId);
  const [others, grades, submissions] = await Promise.all([
    findTeam(assigns, helper, place, siteId),
    assigns.getAssignmentGrades(place.assignid, isFresh, siteId),
    markingworkflow ? assigns.getSubmissions(place.assignid, isFresh, siteId) : [],
  ]);
  const states = new Map(submissions.map(({ userid, gradingstatus }) => [userid, gradingstatus]));

  return grades
    .filter(({ userid }) => others.includes(userid))
    .map(grade => ({ ...grade, state: states.get(grade.userid) }));
}

/**
 * The points that a user has once all has been sent that waits on the device; -1 for none.
 *
 * @param attempt From 0; -1 for the last one.
 * @param known What else is known of the user's grade. It may be older than the one that the whole team has got.
 * @returns Also whether somebody in the team has got something of their own: other points, or words to them alone.
 */
export async function findTeamPoints(
  assigns: AddonModAssignProvider,
  helper: AddonModAssignHelperProvider,
  place: AddonModAssignWorkPlace,
  attempt: number,
  waiting: readonly AddonModAssignOfflineGradeRecord[],
  known: AddonModAssignGradeRecord | undefined,
  siteId: string,
): Promise<{ own: number; isDivided: boolean }> {
  const [others, grades] = await Promise.all([
    findTeam(assigns, helper, place, siteId),
    assigns.getAssignmentGrades(place.assignid, false, siteId),
  ]);
  const team = [place.userid, ...others];
  const getLast = (
    id: number,
  ): { points: number; time: number; given?: AddonModAssignOfflineGradeRecord } => {
    const [given] = waiting
      .filter(({ userid, applytoall }) => userid === id || (applytoall && team.includes(userid)))
      .sort((a, b) => b.timemodified - a.timemodified);
    const listed = grades.filter(
      ({ userid, attemptnumber }) => userid === id && isSameAttempt(attemptnumber, attempt),
    );
    const [last] = [...(known && id === place.userid ? [known] : []), ...listed].sort(
      (a, b) => b.timemodified - a.timemodified,
    );

    return { points: given?.grade ?? readPoints(last), time: last?.timemodified ?? 0, given };
  };
  const own = getLast(place.userid);
  const theirs = others.map(getLast);
  const isDivided =
    // What was for all, somebody else has too.
    (own.time > 0 && theirs.length > 0 && theirs.every(({ time, given }) => !time && !given)) ||
    theirs.some(
      ({ points, time, given }) =>
        (points !== NO_GRADE && points !== own.points) ||
        (given ? !given.applytoall : !!time && Math.abs(time - own.time) > AT_ONCE),
    );

  return { own: own.points, isDivided };
}

/** Whether a state of the marking workflow, given to a whole team, would show or hide a grade that one of it has. */
export function changesRelease(team: AddonModAssignTeamGrade[], state?: string): boolean {
  const isReleased = (one?: string): boolean => one === MARKING_WORKFLOW_STATE_RELEASED;

  return team.some(
    other => other.state && readPoints(other) >= 0 && isReleased(other.state) !== isReleased(state),
  );
}
