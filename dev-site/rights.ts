import { Refusal, UserCallContext } from './call';
import type { SchoolCourse, SchoolModule } from './school/courses';
import { ASSISTANT, MANAGER } from './school/people';
import type { SiteState } from './state';

export type SchoolGroup = SchoolCourse['groups'][number];

/** Whose rights are asked for. */
interface Asker {
  user: { id: number };
}

interface Place {
  course: SchoolCourse;
  module: SchoolModule;
}

/** Whether the user teaches a course or assists in it. The manager of the site may do everything everywhere. */
export function isTeacher({ teachers }: SchoolCourse, { user }: Asker): boolean {
  return user.id === MANAGER || teachers.includes(user.id);
}

/** The same for the course that an activity belongs to. */
export function isTeacherOf(cmid: number, context: Asker & Pick<UserCallContext, 'state'>): boolean {
  const found = context.state.findModule(cmid);

  return !!found && isTeacher(found.course, context);
}

/** The front page and courses for guests are open to everybody, and all courses to the manager of the site. */
export function mayEnter(course: SchoolCourse, asker: Asker): boolean {
  const { id, students, isOpenToGuests } = course;

  return id === 1 || !!isOpenToGuests || students.includes(asker.user.id) || isTeacher(course, asker);
}

/**
 * Returns the site without the activities that the user may not open: those of courses in which the user isn't enrolled,
 * and for students hidden ones. So functions that use `findModule` or `listModules` refuse calls about them, and about what
 * they contain. `courses` still has all activities.
 */
export function showAllowed(state: SiteState, asker: Asker): SiteState {
  const isAllowed = ({ course, module }: Place): boolean =>
    mayEnter(course, asker) && (!module.isHidden || isTeacher(course, asker));
  const changes: Partial<SiteState> = {
    findModule(cmid) {
      const place = state.findModule(cmid);

      return place && isAllowed(place) ? place : undefined;
    },
    listModules: type => state.listModules(type).filter(({ cmid }) => changes.findModule!(cmid)),
  };

  return new Proxy(state, { get: (all, name) => Reflect.get(name in changes ? changes : all, name) });
}

/**
 * Finds an activity, or something in it. Refuses the call if the user may not open that activity, and with another code if
 * it doesn't exist.
 */
export function findAllowed<T>(
  state: SiteState,
  find: (state: SiteState) => T | undefined,
  codeIfMissing = 'invalidrecord',
): T {
  const found = find(state);
  if (found) {
    return found;
  }
  if (find(state.whole)) {
    throw new Refusal('requireloginerror', 'You may not open this activity.');
  }
  throw new Refusal(codeIfMissing, 'This does not exist.');
}

/** Whether the user may change a course, and sees all its groups. Assistants may only grade their own groups. */
export function isEditor(course: SchoolCourse, asker: Asker): boolean {
  return isTeacher(course, asker) && asker.user.id !== ASSISTANT;
}

export function isInGroup({ members, assistants }: SchoolGroup, userId: number): boolean {
  return members.includes(userId) || !!assistants?.includes(userId);
}

/**
 * Whether the user may see a participant of a course, and the participant's grades. Assistants only see their own groups,
 * and the teachers.
 */
export function seesPerson(course: SchoolCourse, userId: number, asker: Asker): boolean {
  return (
    !isTeacher(course, asker) ||
    isEditor(course, asker) ||
    course.teachers.includes(userId) ||
    course.groups.some(group => isInGroup(group, asker.user.id) && isInGroup(group, userId))
  );
}

/** Whether the user sees everybody in an activity, whatever their groups are. */
export function seesAllGroups({ course, module }: Place, context: UserCallContext): boolean {
  return module.groupmode !== 1 || isEditor(course, context);
}

/** False if an activity has separate groups, and the user is in none of them. */
export function seesSomebody(place: Place, context: UserCallContext): boolean {
  return (
    seesAllGroups(place, context) || place.course.groups.some(group => isInGroup(group, context.user.id))
  );
}

/**
 * The group that an answer is about, or `undefined` for everybody. Users who may only see their own groups get the first
 * of these instead of everybody.
 *
 * @param wanted The id of a group, or 0 for everybody.
 */
export function chooseGroup(place: Place, wanted: string, context: UserCallContext): SchoolGroup | undefined {
  const seesAll = seesAllGroups(place, context);
  if (!place.module.groupmode || (seesAll && !Number(wanted))) {
    return undefined;
  }
  const group = place.course.groups
    .filter(one => seesAll || isInGroup(one, context.user.id))
    .find(({ id }) => !Number(wanted) || id === Number(wanted));
  if (!group) {
    throw new Refusal('notingroup', 'You are not in this group.');
  }

  return group;
}
