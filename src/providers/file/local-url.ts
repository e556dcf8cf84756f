import { desktopShell } from '@device/shells';
import { DISK_FILES_FOLDER, LOCAL_FILES_FOLDER, isInPackage, localPath } from './local-path';

/** Whether an address leads to a file on the device. */
export function isLocalFileUrl(url: string | null | undefined): boolean {
  // As a browser reads it: other ways to write an address lead to the same file.
  const address = url && URL.canParse(url, document.baseURI) && new URL(url, document.baseURI).href;

  return (
    !!address && (/^(file|filesystem|orvanefile):/.test(address) || address.startsWith(localFilesBase()))
  );
}

/** Whether an address leads to a file that may run as a page in a frame: see `isInPackage`. */
export function isPackageUrl(url: string): boolean {
  if (!isLocalFileUrl(url)) {
    return false;
  }
  const address = new URL(url, document.baseURI);
  const base = localFilesBase();
  const isServed = address.href.startsWith(base);
  const names = localPath(
    isServed ? address.pathname.slice(new URL(base).pathname.length) : address.pathname,
  );

  // A phone's addresses begin with the folders of its own.
  return isInPackage(isServed ? names : names.slice(names.indexOf('sites')));
}

/** The address, ending with "/", below which pages find local files off the phone. */
export function localFilesBase(): string {
  return new URL(desktopShell() ? DISK_FILES_FOLDER : LOCAL_FILES_FOLDER, document.baseURI).href;
}
