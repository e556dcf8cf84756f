import { STORAGE_FOLDER } from '@providers/file/local-path';

/** Where a page may begin: behind comments and the document type. In front of these, a script would change how it looks. */
const BEGINNING = /^(?:[^<]*(?:<!--[^]*?-->|<\?[^>]*>))*[^<]*(?:<!doctype[^>]*>)?/i;

/**
 * Has a page of a package tell the app of itself before its first script runs, where a window above it has a
 * `preparePackagePage`. The script leaves no trace: some packages find their files by the first script of the page.
 */
const INTRODUCTION =
  '<script>{let w=self;try{while(w!==w.parent){w=w.parent;if(w.preparePackagePage){w.preparePackagePage(self);break}}}' +
  'catch{}document.currentScript.remove()}</script>';

const UTF_16_MARKS = /^(?:\xFF\xFE|\xFE\xFF)/;

export async function introducePage(page: File): Promise<Blob> {
  // One character for each byte, whatever the page is written in.
  const text = new TextDecoder('latin1').decode(await page.arrayBuffer());
  if (UTF_16_MARKS.test(text)) {
    return page;
  }
  const [{ length }] = BEGINNING.exec(text)!;

  return new Blob([page.slice(0, length), INTRODUCTION, page.slice(length)], { type: page.type });
}

/**
 * Gives the names on the way to a file as they are stored, where a package doesn't write them alike: many are made on systems
 * to which letter case, or the way an accent is written, makes no difference.
 */
export async function findStoredPath(path: string[]): Promise<string[] | undefined> {
  const storage = await navigator.storage.getDirectory();
  let folder = await storage.getDirectoryHandle(STORAGE_FOLDER);
  const stored: string[] = [];
  for (const name of path) {
    const entry = await findEntry(folder, name);
    if (!entry) {
      return undefined;
    }
    stored.push(entry.name);
    if (entry.kind === 'directory') {
      folder = entry as FileSystemDirectoryHandle;
    }
  }

  return stored;
}

async function findEntry(
  folder: FileSystemDirectoryHandle,
  name: string,
): Promise<FileSystemHandle | undefined> {
  const folded = foldName(name);
  let similar: FileSystemHandle | undefined;
  for await (const entry of folder.values()) {
    if (entry.name === name) {
      return entry;
    }
    if (foldName(entry.name) === folded) {
      similar = entry;
    }
  }

  return similar;
}

function foldName(name: string): string {
  return name.normalize().toLowerCase();
}
