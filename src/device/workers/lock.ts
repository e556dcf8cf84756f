/** Milliseconds that the previous page may take to release the databases after a reload. */
const RELEASE_TIME = 3000;
/** The service worker holds it while it caches the app's files. */
export const APP_FILES_LOCK = 'app-files';
export const OPEN_ELSEWHERE = new Error('The databases are open in another window');

/**
 * Only one window may use the files. The lock is released when the worker ends. Returns whether another window had it
 * before.
 */
export async function holdLock(name: string): Promise<boolean> {
  if (await takeLock(name, { ifAvailable: true })) {
    return false;
  }
  try {
    await takeLock(name, { signal: AbortSignal.timeout(RELEASE_TIME) });
  } catch (error) {
    // A browser without storage refuses locks too.
    throw (error as Error).name === 'TimeoutError' ? OPEN_ELSEWHERE : error;
  }

  return true;
}

/** Returns whether the lock was available. */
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
