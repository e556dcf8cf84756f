import type { FolderWork } from '../workers/folder-work';
import { CalledWorker } from './called-worker';
import type { CoreUnzipProgress } from './unzip';

const folders = new CalledWorker<FolderWork, void, CoreUnzipProgress>('folders');

/** Runs a long operation on the files of a folder in a worker, in the browser's private file system. */
export function workWithFolders(
  work: FolderWork,
  onProgress?: (progress: CoreUnzipProgress) => void,
  signal?: AbortSignal,
): Promise<void> {
  return folders.call(work, onProgress, signal);
}
