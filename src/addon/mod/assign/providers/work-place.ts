import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignGradeRecord,
  AddonModAssignSubmissionStatusRecord,
} from '../site-functions';
import type { AddonModAssignProvider } from './assign';
import type { AddonModAssignHelperProvider } from './helper';
import {
  MARKING_WORKFLOW_STATE_RELEASED,
  getSubmissionObjectFromAttempt,
  isSameAttempt,
  readPoints,
} from './rules';

/** Whose work, and for which assignment. */
export interface AddonModAssignWorkPlace {
  assignid: number;
  courseid: number;
  /** The user who hands in, or is graded. */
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
 * The status of a submission with the grade from the list of all grades, where that is newer. Sites leave a grade out of the status
 * until it is released, also for its grader, and then nothing tells the feedback. The stored status of somebody in a team may also be
 * older than a grade for all of it.
 */
export function addListedGrade(
  assign: AddonModAssignAssignmentRecord,
  status: AddonModAssignSubmissionStatusRecord,
  userId: number,
  grades: AddonModAssignGradeRecord[] = [],
): AddonModAssignSubmissionStatusRecord {
  const attempt = getSubmissionObjectFromAttempt(assign, status.lastattempt)?.attemptnumber ?? -1;
  const grade = grades.find(
    ({ userid, attemptnumber }) => userid === userId && isSameAttempt(attemptnumber, attempt),
  );
  const { feedback } = status;

  // Without points there may be words.
  return grade && grade.timemodified > (feedback?.gradeddate ?? 0)
    ? { ...status, feedback: { ...feedback, grade, gradeddate: grade.timemodified } }
    : status;
}

/** The ids of the others in a user's team. All who have none of their own are one together. */
export async function findTeam(
  helper: AddonModAssignHelperProvider,
  assign: AddonModAssignAssignmentRecord,
  userId: number,
  siteId: string,
): Promise<number[]> {
  if (!assign.teamsubmission) {
    return [];
  }
  const participants = await helper.getParticipants(assign, 0, false, siteId);
  const user = participants.find(({ id }) => id === userId);

  return participants
    .filter(other => user && other !== user && (other.groupid || 0) === (user.groupid || 0))
    .map(({ id }) => id);
}

/** Whether a state of the marking workflow, given to a whole team, would show or hide a grade that one of it has. */
export function changesRelease(team: AddonModAssignTeamGrade[], state?: string): boolean {
  const isReleased = (one?: string): boolean => one === MARKING_WORKFLOW_STATE_RELEASED;

  return team.some(
    other => other.state && readPoints(other) >= 0 && isReleased(other.state) !== isReleased(state),
  );
}
