/** Long work with many files. Paths are the names on the way from the app's base folder. */
export type FolderWork =
  | {
      kind: 'unzip';
      archive: File;
      folder: string[];
      /** The names of files that stay in the archive. */
      unwanted?: RegExp;
    }
  | { kind: 'move'; from: string[]; to: string[] };
