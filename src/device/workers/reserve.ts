import { isFull } from './file-failures';
import { OpenFile, writeWhole } from './write-whole';

/** In the browser's private file system, beside the databases. */
const NAME = '.orvane-reserve';

/** A file method that only exists in workers. */
interface WorkersFile {
  createSyncAccessHandle(): Promise<OpenFile & { close(): void }>;
}

/** Number of bytes: enough for deleting old data. */
const SIZE = 4_000_000;

/** Milliseconds until even a busy browser has updated the free space after files became smaller. */
const COUNTING_TIME = 5000;
/** Milliseconds between two checks for free space. */
const LOOK_INTERVAL = 500;
/** The time at which the last freed space will have been counted. */
let countedBy = 0;

/**
 * Repeats an operation that failed because the disk was full, as long as there are ways to free space.
 *
 * @param ways Each is tried once, and returns whether it may have helped.
 */
export async function tryWithRoom<T>(
  work: () => T | Promise<T>,
  [way, ...others]: (() => Promise<boolean>)[],
): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!isFull(error)) {
      throw error;
    }
    for (; way; [way, ...others] = others) {
      if (await way()) {
        return tryWithRoom(work, others);
      }
    }
    throw new DOMException((error as Error).message, 'QuotaExceededError');
  }
}

/** Call it when files have become smaller. */
export function noteFreedRoom(): void {
  countedBy = Date.now() + COUNTING_TIME;
}

/** Each function waits a little, until the browser may have counted the last freed space. */
export const waitsForCounting = Array.from({ length: COUNTING_TIME / LOOK_INTERVAL }, () => async () => {
  if (Date.now() >= countedBy) {
    return false;
  }
  await new Promise(resolve => setTimeout(resolve, LOOK_INTERVAL));

  return true;
});

/**
 * Reserves disk space, which is released when a write fails on a full disk. Returns false if there is hardly any space
 * now.
 */
export async function keepReserve(): Promise<boolean> {
  try {
    const folder = await navigator.storage.getDirectory();
    if (await folder.getFileHandle(NAME).catch(() => undefined)) {
      return true;
    }
    const { quota = 0, usage = 0 } = await navigator.storage.estimate();
    if (quota - usage < 2 * SIZE) {
      return false;
    }
    // On some disks, only written data takes up space.
    await write(await folder.getFileHandle(NAME, { create: true }), new Uint8Array(SIZE));

    return true;
  } catch {
    await giveUpReserve();

    return false;
  }
}

/** Returns whether there was a reserve. */
export async function giveUpReserve(): Promise<boolean> {
  try {
    await (await navigator.storage.getDirectory()).removeEntry(NAME);

    return true;
  } catch {
    return false;
  }
}

async function write(file: FileSystemFileHandle | WorkersFile, data: Uint8Array<ArrayBuffer>): Promise<void> {
  if ('createWritable' in file) {
    const stream = await file.createWritable();
    await stream.write(data);
    await stream.close();

    return;
  }
  // Safari supports writable streams for files since version 26.
  const handle = await file.createSyncAccessHandle();
  try {
    writeWhole(handle, data, 0);
  } finally {
    handle.close();
  }
}
