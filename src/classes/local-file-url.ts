/**
 * The folder of the app's own addresses below which a browser finds local files. The service worker answers there.
 */
export const LOCAL_FILES_FOLDER = 'local-files/';

/** Whether an address, or a path on the device, leads to a local file. */
export function isLocalFileUrl(url: string): boolean {
  return /^(file|filesystem|orvanefile):/i.test(url) || url.startsWith(localFilesBase());
}

/** The address of the folder of local files, with a "/" at its end. */
export function localFilesBase(): string {
  return new URL(LOCAL_FILES_FOLDER, document.baseURI).href;
}
