/** Long operations with many files. A path is the list of names from the app's base folder on. */
export type FolderWork =
  | {
      kind: 'unzip';
      archive: File;
      folder: string[];
      /** The names of files that are left out. */
      unwanted?: RegExp;
    }
  | { kind: 'move'; from: string[]; to: string[] };
