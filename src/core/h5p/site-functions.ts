import type { CoreWSWarning } from '@providers/site-functions';
import type { CoreWSFile } from '@providers/ws/types';

/** The site's functions for interactive contents, with their parameters and answers. */

export const GET_TRUSTED_FILE = 'core_h5p_get_trusted_h5p_file';

export interface CoreH5PTrustedFileParams {
  /** The address of the package in texts. */
  url: string;
  // Whether the site's own player should show these: 0 or 1.
  frame: number;
  export: number;
  embed: number;
  copyright: number;
}

export interface CoreH5PTrustedFileAnswer {
  /** The first one is the copy of the package that the site has checked. */
  files: CoreWSFile[];
  warnings: CoreWSWarning[];
}
