/** How long the window before a reload may take to let the databases go, in milliseconds. */
const RELEASE_TIME = 3000;
export const OPEN_ELSEWHERE = new Error('The databases are open in another window');

/** Only one window may use the files. The lock ends with the worker. Tells whether another window had it. */
export async function holdLock(name: string): Promise<boolean> {
  if (await takeLock(name, { ifAvailable: true })) {
    return false;
  }
  try {
    await takeLock(name, { signal: AbortSignal.timeout(RELEASE_TIME) });
  } catch (error) {
    // A browser that keeps nothing refuses locks too.
    throw (error as Error).name === 'TimeoutError' ? OPEN_ELSEWHERE : error;
  }

  return true;
}

/** Tells whether the lock was to be had. */
function takeLock(name: string, options: LockOptions): Promise<boolean> {
  return new Promise((resolve, reject) => {
    navigator.locks
      .request(name, options, lock => {
        resolve(!!lock);

        return lock ? new Promise(() => {}) : undefined;
      })
      .catch(reject);
  });
}
