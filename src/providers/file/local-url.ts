import { LOCAL_FILES_FOLDER } from './local-path';

/** Whether an address leads to a file on the device. */
export function isLocalFileUrl(url: string | null | undefined): boolean {
  // As a browser reads it: other ways to write an address lead to the same file.
  const address = url && URL.canParse(url, document.baseURI) && new URL(url, document.baseURI).href;

  return (
    !!address && (/^(file|filesystem|orvanefile):/.test(address) || address.startsWith(localFilesBase()))
  );
}

/** The address, ending with "/", below which a browser finds local files. */
export function localFilesBase(): string {
  return new URL(LOCAL_FILES_FOLDER, document.baseURI).href;
}
