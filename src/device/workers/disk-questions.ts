/** What the service worker asks the app's page, since only that reaches the disk of a desktop program. */
export type DiskQuestion =
  /** Answered with a `DiskFile`, or with nothing when no file is there. */
  | { about: 'file'; path: string[] }
  /** Answered with the names in a folder. */
  | { about: 'folder'; path: string[] }
  /** Answered with the bytes from one position up to another. */
  | { about: 'content'; path: string[]; from: number; to: number };

export interface DiskFile {
  size: number;
  /** Empty where it isn't known. */
  type: string;
}
