import {
  CHECK_UPDATES,
  CoreCourseCheckUpdatesAnswer,
  CoreCourseCheckUpdatesParams,
} from '../../src/core/course/site-functions';
import type { Sent, UserFunctions } from '../call';
import { SiteState, featureState } from '../state';

interface Update {
  cmid: number;
  /** What has changed, such as "answers". Download handlers compare it with the names that they know. */
  name: string;
  /** Unix seconds. */
  time: number;
}

const getUpdates = featureState((): Update[] => []);

/** Call it after each change that makes a downloaded copy of a module outdated. */
export function noteUpdate(state: SiteState, cmid: number, name: string): void {
  getUpdates(state).push({ cmid, name, time: state.now() });
}

export const UPDATE_FUNCTIONS: UserFunctions = {
  [CHECK_UPDATES]: (
    { tocheck }: Sent<CoreCourseCheckUpdatesParams>,
    { state },
  ): CoreCourseCheckUpdatesAnswer => ({
    instances: tocheck.map(({ id, since }) => ({
      contextlevel: 'module',
      id: Number(id),
      updates: [
        ...(state.controls.changedModules.includes(Number(id)) ? [{ name: 'contentfiles' }] : []),
        ...getUpdates(state)
          .filter(({ cmid, time }) => cmid === Number(id) && time > Number(since))
          .map(({ name, time }) => ({ name, timeupdated: time })),
      ],
    })),
    warnings: [],
  }),
};
