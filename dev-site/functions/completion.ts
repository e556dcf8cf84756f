import {
  AddonCourseCompletionAnswer,
  GET_COURSE_COMPLETION,
} from '../../src/addon/coursecompletion/site-functions';
import {
  CoreCourseActivitiesCompletionAnswer,
  CoreCourseManualCompletionAnswer,
  CoreCourseModuleCompletionData,
  GET_ACTIVITIES_COMPLETION,
  UPDATE_COMPLETION_MANUALLY,
} from '../../src/core/course/site-functions';
import { Refusal, UserFunctions } from '../call';
import type { SchoolCourse, SchoolModule } from '../school/courses';
import { SiteState, featureState } from '../state';

/** What each user has completed: "user:module". */
const getCompleted = featureState(() => new Set<string>());

/** For what a site ticks off by itself, such as a quiz that is passed or a page that is read. */
export function completeModule(state: SiteState, userId: number, cmid: number): void {
  if (state.findModule(cmid)?.module.completion === 2) {
    getCompleted(state).add(`${userId}:${cmid}`);
  }
}

export function isComplete(state: SiteState, userId: number, cmid: number): boolean {
  return getCompleted(state).has(`${userId}:${cmid}`);
}

export function describeCompletion(
  state: SiteState,
  userId: number,
  { cmid, completion }: SchoolModule,
): CoreCourseModuleCompletionData | undefined {
  return completion
    ? {
        state: Number(isComplete(state, userId, cmid)),
        tracking: completion,
        overrideby: null,
        valueused: getModules(state).some(({ after }) => after === cmid),
      }
    : undefined;
}

/** Missing for a course in which nothing counts. */
export function getProgress(state: SiteState, userId: number, course: SchoolCourse): number | undefined {
  const tracked = course.sections.flatMap(({ modules }) => modules).filter(({ completion }) => completion);
  const done = tracked.filter(({ cmid }) => isComplete(state, userId, cmid));

  return tracked.length ? (100 * done.length) / tracked.length : undefined;
}

export const COMPLETION_FUNCTIONS: UserFunctions = {
  [GET_COURSE_COMPLETION]: (
    { courseid, userid }: { courseid: string; userid: string },
    { state },
  ): AddonCourseCompletionAnswer => {
    const course = state.courses.find(({ id }) => id === Number(courseid));
    const progress = course && getProgress(state, Number(userid), course);
    if (progress === undefined) {
      throw new Refusal('completionnotenabled', 'Nothing is ticked off in this course.');
    }

    return { completionstatus: { completed: progress === 100 } };
  },
  [GET_ACTIVITIES_COMPLETION]: (
    { courseid, userid }: { courseid: string; userid: string },
    { state },
  ): CoreCourseActivitiesCompletionAnswer => ({
    statuses: state.courses
      .filter(({ id }) => id === Number(courseid))
      .flatMap(({ sections }) => sections.flatMap(({ modules }) => modules))
      .filter(({ completion }) => completion)
      .map(module => ({ ...describeCompletion(state, Number(userid), module)!, cmid: module.cmid })),
  }),
  [UPDATE_COMPLETION_MANUALLY]: (
    { cmid, completed }: { cmid: string; completed: string },
    { state, user },
  ): CoreCourseManualCompletionAnswer => {
    if (state.findModule(Number(cmid))?.module.completion !== 1) {
      throw new Refusal('cannotmanualctrack', 'This activity is not ticked off by hand.');
    }
    getCompleted(state)[completed === '1' ? 'add' : 'delete'](`${user.id}:${cmid}`);

    return { status: true, warnings: [] };
  },
};

function getModules(state: SiteState): SchoolModule[] {
  return state.courses.flatMap(({ sections }) => sections.flatMap(({ modules }) => modules));
}
