/** In the browser's private file system, beside the databases. */
const NAME = '.orvane-reserve';
/** Bytes: enough to delete old data with. */
const SIZE = 4_000_000;
/** What the databases call a failure to write. */
const UNWRITTEN_CODES = [10, 13];

/** Milliseconds until a browser has counted the room that files have given back, also a busy one. */
const COUNTING_TIME = 5000;
/** Milliseconds between two looks whether it has. */
const LOOK_INTERVAL = 500;
/** When it will have counted what was given back last. */
let countedBy = 0;

/**
 * Does something again that the disk had no room for, as long as there is a way to get some.
 *
 * @param ways Each answers whether it may have helped, and is tried once.
 */
export async function tryWithRoom<T>(
  work: () => T | Promise<T>,
  [way, ...others]: (() => Promise<boolean>)[],
): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!isUnwritten(error)) {
      throw error;
    }
    for (; way; [way, ...others] = others) {
      if (await way()) {
        return tryWithRoom(work, others);
      }
    }
    throw error;
  }
}

/** Files have become shorter. */
export function noteFreedRoom(): void {
  countedBy = Date.now() + COUNTING_TIME;
}

/** Ways that each wait a little until the browser may have counted what was given back last. */
export const waitsForCounting = Array.from({ length: COUNTING_TIME / LOOK_INTERVAL }, () => async () => {
  if (Date.now() >= countedBy) {
    return false;
  }
  await new Promise(resolve => setTimeout(resolve, LOOK_INTERVAL));

  return true;
});

/** Takes some room of the disk for the moment in which a write finds none. Gives false where there is hardly any now. */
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
    const file = await (await folder.getFileHandle(NAME, { create: true })).createWritable();
    // Only what is written takes room on every disk.
    await file.write(new Uint8Array(SIZE));
    await file.close();

    return true;
  } catch {
    await giveUpReserve();

    return false;
  }
}

/** Answers whether there was one. */
export async function giveUpReserve(): Promise<boolean> {
  try {
    await (await navigator.storage.getDirectory()).removeEntry(NAME);

    return true;
  } catch {
    return false;
  }
}

function isUnwritten(error: unknown): boolean {
  const { name, resultCode = 0 } = error as { name?: string; resultCode?: number };

  return name === 'QuotaExceededError' || UNWRITTEN_CODES.includes(resultCode & 0xff);
}
