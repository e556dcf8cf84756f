import { decodeURIComponentSafely } from '../utils/text/escape';

/** The folder of the app's own addresses where the service worker answers with local files. */
export const LOCAL_FILES_FOLDER = 'local-files/';

/** Like `LOCAL_FILES_FOLDER`, for a desktop program, where the files are on the disk. */
export const DISK_FILES_FOLDER = 'disk-files/';

/** The folder of the browser's private file system that holds them, beside the databases. */
export const STORAGE_FOLDER = 'files';

/** Marks the folder of a logged-out account: its files aren't served until the next login. */
export const CLOSED_MARK = 'closed';

/**
 * Splits a path or a part of an address into the names in the storage.
 *
 * Names may contain percent escapes, even double ones, because addresses are split and joined in many places. All these
 * forms mean the same file.
 */
export function localPath(path: string): string[] {
  return path.split('/').filter(Boolean).map(storedName);
}

/**
 * Whether a file belongs to a package: a folder with pages by a course's teachers, and all files that they need. Only
 * these may run as pages, and only in a frame: they have the app's origin, because relative links and players need it.
 * Attachments, submissions and uploads are never there. An interactive content may contain pictures by anybody, so only
 * the page that the app has generated for it counts.
 */
export function isInPackage([sites, , folder, name, ...file]: string[]): boolean {
  const isPoolPackage = folder === 'filepool' && !!name?.startsWith('package_') && file.length > 0;
  const isPlayer =
    folder === 'h5p' && name === 'packages' && /^[^/]+\/content\/index\.html$/.test(file.join('/'));

  return sites === 'sites' && (isPoolPackage || isPlayer);
}

/** Converts a path to the part of an address. */
export function encodeLocalPath(names: string[]): string {
  return names.map(encodeURIComponent).join('/');
}

function storedName(name: string): string {
  const decoded = decodeURIComponentSafely(name);

  // An escaped "/" isn't decoded, so that a name never becomes a path.
  return decoded === name || /^\.{0,2}$|[/\\\0]/.test(decoded) ? name : storedName(decoded);
}
