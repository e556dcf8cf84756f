import type { CoreWSFile } from '@providers/ws/types';

export const GET_FILES = 'core_files_get_files';
export const GET_PRIVATE_FILES_INFO = 'core_user_get_private_files_info';
export const ADD_PRIVATE_FILES = 'core_user_add_user_private_files';

/** Identifies one folder. */
export interface AddonFilesGetParams {
  /** -1 if the last two values define the context, 0 for the site's root. */
  contextid: number | null;
  component: string;
  filearea: string;
  contextlevel?: string;
  instanceid?: number;
  itemid: number;
  filepath: string;
  filename: string;
}

export interface AddonFilesAnswer {
  files?: AddonFilesEntry[];
}

/** A file or a folder. Files also have the general fields of the site's files. */
export interface AddonFilesEntry extends CoreWSFile {
  isdir: boolean;
  contextid?: number;
  component?: string;
  filearea?: string;
  itemid?: number;
  filepath?: string;
  filename: string;
}

export interface AddonFilesPrivateFilesInfo {
  filecount: number;
  /** Bytes, without references to files in other places. */
  filesizewithoutreferences: number;
}

export interface AddonFilesAddParams {
  draftid: number;
}
