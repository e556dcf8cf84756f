import {
  CoreFilterGetAvailableAnswer,
  CoreFilterGetAvailableParams,
  CoreFilterState,
  GET_AVAILABLE_IN_CONTEXT,
} from '../../src/core/filter/site-functions';
import { Refusal, Sent, UserFunctions } from '../call';
import { refuseMissing } from './comments';
import { isComplete } from './completion';

/** All of them are active on the whole site. */
const FILTERS = ['displayh5p', 'emoticon', 'mathjaxloader', 'mediaplugin', 'multilang', 'urltolink'];

const LEVELS = ['user', 'coursecat', 'course', 'module', 'block'];

export const FILTER_FUNCTIONS: UserFunctions = {
  [GET_AVAILABLE_IN_CONTEXT]: (
    { contexts }: Sent<CoreFilterGetAvailableParams>,
    { state, user },
  ): CoreFilterGetAvailableAnswer => ({
    filters: contexts.flatMap(({ contextlevel, instanceid }) => {
      const level = LEVELS.indexOf(contextlevel);
      if (level < 0) {
        throw new Refusal('invalidparameter', `There is no context level "${contextlevel}".`);
      }
      refuseMissing({ contextlevel, instanceid }, state);
      const after = contextlevel === 'module' && state.findModule(Number(instanceid))?.module.after;
      if (after && !isComplete(state, user.id, after)) {
        return [];
      }

      return FILTERS.map(filter => ({
        contextlevel,
        instanceid: Number(instanceid),
        contextid: Number(instanceid) * 10 + level,
        filter,
        localstate: CoreFilterState.INHERITED,
        inheritedstate: CoreFilterState.ON,
      }));
    }),
  }),
};
