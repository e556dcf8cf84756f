import { LOCAL_FILES_FOLDER } from './local-path';

/** Whether an address leads to a file on the device. */
export function isLocalFileUrl(url: string | null | undefined): boolean {
  return !!url && (/^(file|filesystem|orvanefile):/i.test(url) || url.startsWith(localFilesBase()));
}

/** The address, ending with "/", below which a browser finds local files. */
export function localFilesBase(): string {
  return new URL(LOCAL_FILES_FOLDER, document.baseURI).href;
}
