import { desktopShell } from '@device/shells';
import { DISK_FILES_FOLDER, LOCAL_FILES_FOLDER, isInPackage, localPath } from './local-path';

/** Whether an address leads to a local file. */
export function isLocalFileUrl(url: string | null | undefined): boolean {
  // Parse the address like a browser: several forms lead to the same file.
  const address = url && URL.canParse(url, document.baseURI) && new URL(url, document.baseURI).href;

  return (
    !!address && (/^(file|filesystem|orvanefile):/.test(address) || address.startsWith(localFilesBase()))
  );
}

/** Whether an address leads to a page that may run in a frame: see `isInPackage`. */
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

  // On phones, addresses begin with the device's folders.
  return isInPackage(isServed ? names : names.slice(names.indexOf('sites')));
}

/** Without a phone, the address for local files, with "/" at its end. */
export function localFilesBase(): string {
  return new URL(desktopShell() ? DISK_FILES_FOLDER : LOCAL_FILES_FOLDER, document.baseURI).href;
}
