import type { UserCallContext } from '../call';
import { setGrade } from '../functions/grades';
import { notify } from '../functions/notifications';
import { fullName } from '../functions/site';
import { findAllowed } from '../rights';
import { SchoolAssignment, makeAssignment } from '../school/assignments';
import type { SchoolCourse, SchoolModule } from '../school/courses';
import { tellGrade } from '../school/notifications';
import { SiteState, featureState } from '../state';

/** An assignment of the running site, with all that was handed in. */
export interface Assignment extends SchoolAssignment {
  course: SchoolCourse;
  module: SchoolModule;
  /** By user id, or by the negative group id where teams submit: all attempts, the newest first. */
  submissions: Map<number, Submission[]>;
  /** By user. */
  grades: Map<number, Grade[]>;
}

export interface Submission {
  id: number;
  attempt: number;
  status: 'new' | 'reopened' | 'draft' | 'submitted';
  /** Unix seconds. */
  created: number;
  modified: number;
  /** With markup. */
  text: string;
  /** Paths of the site's files. */
  files: string[];
  /** The members of the team who have submitted it for grading. */
  submittedBy: number[];
}

export interface Grade {
  attempt: number;
  /** Points, or the position in the scale; -1 for no grade. */
  points: number;
  graderId: number;
  /** Unix seconds. */
  time: number;
  /** With markup. */
  comment: string;
  /** The state of the marking workflow. */
  state: string;
}

export const getAssignments = featureState((state: SiteState): Assignment[] =>
  state.courses.flatMap(course =>
    course.sections.flatMap(({ modules }) =>
      modules.filter(({ modname }) => modname === 'assign').map(module => begin(module, course, state)),
    ),
  ),
);

/** Finds an assignment, with the settings that apply to this user. */
export function findAssignment(id: number, { state, user }: UserCallContext): Assignment {
  const found = findAllowed(state, site =>
    getAssignments(site).find(({ module }) => module.instance === id && site.findModule(module.cmid)),
  );

  return {
    ...found,
    settings: { ...found.settings, ...state.getNewSettings(found.module.cmid, user.id) },
  };
}

export function isGrader({ course }: Assignment, { user }: UserCallContext): boolean {
  return course.teachers.includes(user.id);
}

/** The group for which a user submits. `undefined` if the user is in no group, or in several. */
export function findTeam({ course }: Assignment, userId: number): SchoolCourse['groups'][number] | undefined {
  const groups = course.groups.filter(({ members }) => members.includes(userId));

  return groups.length === 1 ? groups[0] : undefined;
}

/**
 * The owner of a user's submission: the user, or the negative id of their team. Users without a team share the owner 0.
 */
export function getOwner(assignment: Assignment, userId: number): number {
  return assignment.settings.teamsubmission ? -(findTeam(assignment, userId)?.id ?? 0) : userId;
}

/** The last attempt. */
export function getLast(assignment: Assignment, userId: number): Submission | undefined {
  return assignment.submissions.get(getOwner(assignment, userId))?.[0];
}

export function getLastGrade(assignment: Assignment, userId: number): Grade | undefined {
  const attempt = getLast(assignment, userId)?.attempt ?? 0;

  return assignment.grades.get(userId)?.find(grade => grade.attempt === attempt);
}

export function canEdit(assignment: Assignment, userId: number, state: SiteState): boolean {
  const settings = { ...assignment.settings, ...state.getNewSettings(assignment.module.cmid, userId) };
  const now = state.now();
  const isOpen =
    settings.allowsubmissionsfromdate <= now && (!settings.cutoffdate || settings.cutoffdate >= now);
  const hasTeam =
    !settings.teamsubmission || !settings.preventsubmissionnotingroup || !!findTeam(assignment, userId);
  const isClosed = !!settings.submissiondrafts && getLast(assignment, userId)?.status === 'submitted';

  return isOpen && hasTeam && !isClosed && assignment.course.students.includes(userId);
}

export function canSubmit(assignment: Assignment, userId: number, state: SiteState): boolean {
  const last = getLast(assignment, userId);

  return (
    !!assignment.settings.submissiondrafts &&
    last?.status === 'draft' &&
    !last.submittedBy.includes(userId) &&
    canEdit(assignment, userId, state)
  );
}

/** The last attempt. Creates one if there is none. */
export function edit(assignment: Assignment, userId: number, state: SiteState): Submission {
  const last = getLast(assignment, userId);
  if (last) {
    return last;
  }
  const submission = makeSubmission(state, 0, 'new');
  assignment.submissions.set(getOwner(assignment, userId), [submission]);

  return submission;
}

/** Stores a grade. With a marking workflow, its student gets it only when it is released. */
export function grade(assignment: Assignment, userId: number, given: Grade, state: SiteState): void {
  const earlier = assignment.grades.get(userId) ?? [];
  assignment.grades.set(userId, [given, ...earlier.filter(({ attempt }) => attempt !== given.attempt)]);
  if (assignment.settings.markingworkflow && given.state !== 'released') {
    return;
  }
  const { cmid, name } = assignment.module;
  setGrade(state, userId, cmid, given.points, given.comment, given.time);
  const grader = state.users.find(({ id }) => id === given.graderId)!;
  notify(userId, tellGrade(grader.id, fullName(grader), name, cmid), state);
}

export function addAttempt(assignment: Assignment, userId: number, state: SiteState): void {
  const owner = getOwner(assignment, userId);
  const attempts = assignment.submissions.get(owner) ?? [];
  assignment.submissions.set(owner, [
    makeSubmission(state, (attempts[0]?.attempt ?? 0) + 1, 'reopened'),
    ...attempts,
  ]);
}

function begin(module: SchoolModule, course: SchoolCourse, state: SiteState): Assignment {
  const made = makeAssignment(module.cmid);
  const assignment: Assignment = { ...made, course, module, submissions: new Map(), grades: new Map() };
  const time = Math.floor(Date.now() / 1000) - 24 * 3600;
  for (const { userId, text = '', files = [], isDraft, ...graded } of made.work) {
    const submission = makeSubmission(state, 0, isDraft ? 'draft' : 'submitted', time);
    const folder = getFileFolder(module.cmid, submission.id);
    Object.assign(submission, { text, files: files.map(name => `${folder}/${name}`) });
    assignment.submissions.set(getOwner(assignment, userId), [submission]);
    if (graded.grade !== undefined) {
      const given = { attempt: 0, points: graded.grade, graderId: course.teachers[0], time: time + 3600 };
      const more = { comment: graded.comment ?? '', state: '' };
      assignment.grades.set(userId, [{ ...given, ...more }]);
    }
  }

  return assignment;
}

export function getFileFolder(cmid: number, submissionId: number): string {
  return `/${cmid}/assignsubmission_file/submission_files/${submissionId}`;
}

function makeSubmission(
  state: SiteState,
  attempt: number,
  status: Submission['status'],
  time = state.now(),
): Submission {
  return {
    id: state.newId(),
    attempt,
    status,
    created: time,
    modified: time,
    text: '',
    files: [],
    submittedBy: [],
  };
}
