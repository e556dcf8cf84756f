import { CAREFUL, HONOUR, LINK, SLIDER, STARS, THUMBS } from './activity-parts';
import { LIBRARY, MOTTO, WEATHER } from './blocks';
import { CANTEEN } from './canteen';
import { COLOUR } from './colour';
import { FAULTY } from './faulty';
import { NOTICE } from './notice';
import { PAGER } from './pager';
import { PATH } from './path';
import type { SchoolPlugin } from './plugin';
import { POLL } from './poll';

/** Each plugin has a file here, and a place in this list. */
export const PLUGINS: readonly SchoolPlugin[] = [
  POLL,
  NOTICE,
  CANTEEN,
  MOTTO,
  LIBRARY,
  WEATHER,
  PATH,
  COLOUR,
  PAGER,
  SLIDER,
  CAREFUL,
  HONOUR,
  LINK,
  STARS,
  THUMBS,
  FAULTY,
];
