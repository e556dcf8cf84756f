/** Requests from the service worker to the app's page, since only the page can access the disk of a desktop program. */
export type DiskQuestion =
  /** Answered with a `DiskFile`, or with undefined if there is no file. */
  | { about: 'file'; path: string[] }
  /** Answered with the names in a folder. */
  | { about: 'folder'; path: string[] }
  /** Answered with the bytes between two positions. */
  | { about: 'content'; path: string[]; from: number; to: number };

export interface DiskFile {
  size: number;
  /** Empty if unknown. */
  type: string;
}
