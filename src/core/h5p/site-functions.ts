import type { CoreWSWarning } from '@providers/site-functions';
import type { CoreWSFile } from '@providers/ws/types';

/** What the app and a site say to each other about interactive contents. */

export const GET_TRUSTED_FILE = 'core_h5p_get_trusted_h5p_file';

export interface CoreH5PTrustedFileParams {
  /** The address of the package, as texts name it. */
  url: string;
  // Whether the site's own player is asked to show these: 0 or 1.
  frame: number;
  export: number;
  embed: number;
  copyright: number;
}

export interface CoreH5PTrustedFileAnswer {
  /** The first is the copy of the package that the site has checked. */
  files: CoreWSFile[];
  warnings: CoreWSWarning[];
}
