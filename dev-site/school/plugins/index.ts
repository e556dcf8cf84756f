import { FAULTY } from './faulty';
import { NOTICE } from './notice';
import type { SchoolPlugin } from './plugin';
import { POLL } from './poll';

/** Each plugin has a file here, and a place in this list. */
export const PLUGINS: readonly SchoolPlugin[] = [POLL, NOTICE, FAULTY];
