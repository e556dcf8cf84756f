export const GET_AVAILABLE_IN_CONTEXT = 'core_filters_get_available_in_context';

/** A place in the site with filters of its own. */
export interface CoreFilterContext {
  /** "system", "user", "coursecat", "course", "module" or "block". */
  contextlevel: string;
  /** The id of the user, category, course, module or block; 0 for the system. */
  instanceid: number;
}

export interface CoreFilterGetAvailableParams {
  contexts: CoreFilterContext[];
}

/**
 * What the site says of a filter in a context. The values are chosen by the app: no site function is known that tells
 * them apart by name.
 */
export const CoreFilterState = { OFF: -1, INHERITED: 0, ON: 1 } as const;

/** A filter that can be used in a context. */
export interface CoreFilterRecord extends CoreFilterContext {
  /** The site's own id of the context; -1 where there is none. */
  contextid: number;
  /** The site's name of the filter. */
  filter: string;
  /** How the filter is set in this context. */
  localstate: number;
  /** How it is set around this context. */
  inheritedstate: number;
}

export interface CoreFilterGetAvailableAnswer {
  filters: CoreFilterRecord[];
}
