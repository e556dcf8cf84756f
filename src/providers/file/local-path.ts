import { decodeURIComponentSafely } from '../utils/text/escape';

/** The folder of the app's own addresses where the service worker answers with local files. */
export const LOCAL_FILES_FOLDER = 'local-files/';

/** The same in a desktop program, where the files are on the disk. */
export const DISK_FILES_FOLDER = 'disk-files/';

/** The folder of the browser's private file system that holds them, beside the databases. */
export const STORAGE_FOLDER = 'files';

/** Marks the folder of an account that was logged out: no file is served from there until the next login. */
export const CLOSED_MARK = 'closed';

/**
 * Takes a path or a part of an address apart, into the names that the storage knows.
 *
 * A name may arrive with percent escapes, even with escaped escapes, because addresses are taken apart and put together
 * all over the app. All these forms mean the same file.
 */
export function localPath(path: string): string[] {
  return path.split('/').filter(Boolean).map(storedName);
}

/**
 * Whether a file belongs to a package: a folder in which a course's teachers put pages with all that they refer to. Only
 * these may run as pages, and only in a frame: they share the app's address, since relative links and players need it. What
 * people attach, hand in or upload never lies there. Of an interactive content, whose pictures may come from anybody, only
 * the page counts that the app has written for it.
 */
export function isInPackage([sites, , folder, name, ...file]: string[]): boolean {
  const isPoolPackage = folder === 'filepool' && !!name?.startsWith('package_') && file.length > 0;
  const isPlayer =
    folder === 'h5p' && name === 'packages' && /^[^/]+\/content\/index\.html$/.test(file.join('/'));

  return sites === 'sites' && (isPoolPackage || isPlayer);
}

/** The part of an address that stands for a path. */
export function encodeLocalPath(names: string[]): string {
  return names.map(encodeURIComponent).join('/');
}

function storedName(name: string): string {
  const decoded = decodeURIComponentSafely(name);

  // An escaped "/" stays as it is: a name never turns into a path.
  return decoded === name || /^\.{0,2}$|[/\\\0]/.test(decoded) ? name : storedName(decoded);
}
