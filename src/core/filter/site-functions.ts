export const GET_AVAILABLE_IN_CONTEXT = 'core_filters_get_available_in_context';

/** A context on the site with its own filters. */
export interface CoreFilterContext {
  /** "system", "user", "coursecat", "course", "module" or "block". */
  contextlevel: string;
  /** The id of the user, category, course, module or block; 0 for the system. */
  instanceid: number;
}

export interface CoreFilterGetAvailableParams {
  contexts: CoreFilterContext[];
}

/** The states of a filter in a context. The values are assumptions: no site function is known that names them. */
export const CoreFilterState = { OFF: -1, INHERITED: 0, ON: 1 } as const;

/** A filter that is available in a context. */
export interface CoreFilterRecord extends CoreFilterContext {
  /** The site's own id of the context; -1 if there is none. */
  contextid: number;
  /** The site's name for the filter. */
  filter: string;
  /** The setting in this context. */
  localstate: number;
  /** The setting inherited from the parent context. */
  inheritedstate: number;
}

export interface CoreFilterGetAvailableAnswer {
  filters: CoreFilterRecord[];
}
