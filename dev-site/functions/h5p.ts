import {
  CoreH5PTrustedFileAnswer,
  CoreH5PTrustedFileParams,
  GET_TRUSTED_FILE,
} from '../../src/core/h5p/site-functions';
import type { Sent, UserCallContext, UserFunctions } from '../call';

export const H5P_FUNCTIONS: UserFunctions = {
  /** Trusted copies are in a folder of their own. */
  [GET_TRUSTED_FILE]: (
    { url }: Sent<CoreH5PTrustedFileParams>,
    { state, root }: UserCallContext,
  ): CoreH5PTrustedFileAnswer =>
    url.startsWith(`${root}/pluginfile.php/`)
      ? { files: [state.files.describe(`/1/core_h5p/export/${url.split('/').at(-1)}`, root)], warnings: [] }
      : { files: [], warnings: [{ warningcode: 'filenotfound', message: 'The site has no such package.' }] },
};
