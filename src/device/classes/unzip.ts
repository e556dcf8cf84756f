import type { FileEntry } from '@zip.js/zip.js';
import { BlobReader, ZipReader, configure } from '@zip.js/zip.js/lib/zip-core-custom.js';
import { localPath } from '@providers/file/local-path';
import { inParallel } from './in-parallel';

export interface CoreUnzipProgress {
  /** Number of bytes of the archive. */
  loaded: number;
  total: number;
}

/** Receives the contents of an archive. Paths are relative to an existing folder. */
export interface UnzipTarget {
  makeFolder(path: string[]): Promise<unknown>;
  /** Writes a file to a folder that was already created. */
  write(path: string[], entry: FileEntry): Promise<unknown>;
}

// The browser's own decompression doesn't block this thread anyway.
configure({ useWebWorkers: false });

/**
 * Extracts an archive. Only a few files are unpacked at a time, never the whole archive. This is done by
 * zip.js and not fflate, whose streams cut files in archives with data descriptors, which macOS writes.
 *
 * @param unwanted The names of files that are left out.
 */
export async function unzip(
  archive: Blob,
  target: UnzipTarget,
  onProgress?: (progress: CoreUnzipProgress) => void,
  unwanted?: RegExp,
  signal?: AbortSignal,
): Promise<void> {
  // All names are checked before anything is written: no path may lead out of the target.
  const entries = await new ZipReader(new BlobReader(archive)).getEntries({
    filenameValidation: 'balanced',
    // Some programs write paths with backslashes, as on Windows.
    normalizeFilename: name => name.replaceAll('\\', '/'),
  });
  const folders = new Map<string, string[]>();
  // Two names may lead to the same path.
  const files = new Map<string, [path: string[], entry: FileEntry]>();
  for (const entry of entries.filter(({ filename }) => !unwanted?.test(filename))) {
    const path = localPath(entry.filename);
    const folder = entry.directory ? path : path.slice(0, -1);
    folders.set(folder.join('/'), folder);
    if (!entry.directory) {
      files.set(path.join('/'), [path, entry]);
    }
  }
  for (const folder of folders.values()) {
    await target.makeFolder(folder);
  }

  const total = Array.from(files.values()).reduce((sum, [, { compressedSize }]) => sum + compressedSize, 0);
  let loaded = 0;
  await inParallel([...files.values()], async ([path, entry]) => {
    signal?.throwIfAborted();
    await target.write(path, entry);
    loaded += entry.compressedSize;
    onProgress?.({ loaded, total });
  });
}
