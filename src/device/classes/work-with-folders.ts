import type { FolderWork } from '../workers/folder-work';
import { CalledWorker } from './called-worker';
import type { CoreUnzipProgress } from './unzip';

const folders = new CalledWorker<FolderWork, void, CoreUnzipProgress>('folders');

/** Has long work with the files of a folder done beside the page, in the browser's private file system. */
export function workWithFolders(
  work: FolderWork,
  onProgress?: (progress: CoreUnzipProgress) => void,
  signal?: AbortSignal,
): Promise<void> {
  return folders.call(work, onProgress, signal);
}
