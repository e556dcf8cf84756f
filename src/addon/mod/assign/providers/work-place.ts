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

/** Identifies a user's submission to an assignment. */
export interface AddonModAssignWorkPlace {
  assignid: number;
  courseid: number;
  /** The user who submits or is graded. */
  userid: number;
}

export interface AddonModAssignTeamGrade extends AddonModAssignGradeRecord {
  /** The state in the marking workflow. Undefined if the site doesn't return it. */
  state?: string;
}

/**
 * The assignment for unsent work. If it was deleted from its course, returns an empty one: the site then refuses the
 * work, and the user gets it back.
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
 * Adds a newer grade from the list of all grades to a submission's status. Sites may leave a grade out of the status until
 * it is released, even for its grader, and the feedback is unknown then. For a team member, the stored status may also be
 * older than a grade for the whole team.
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

  // A grade without points may have feedback.
  return grade && grade.timemodified > (feedback?.gradeddate ?? 0)
    ? { ...status, feedback: { ...feedback, grade, gradeddate: grade.timemodified } }
    : status;
}

/** The ids of the other members of a user's team. All users without a group form one team. */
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

/** Whether applying a marking workflow state to a whole team would show or hide a member's existing grade. */
export function changesRelease(team: AddonModAssignTeamGrade[], state?: string): boolean {
  const isReleased = (one?: string): boolean => one === MARKING_WORKFLOW_STATE_RELEASED;

  return team.some(
    other => other.state && readPoints(other) >= 0 && isReleased(other.state) !== isReleased(state),
  );
}
