/** A promise that is settled from outside. Only the first call counts. */
export interface CorePromiseDefer<T = void> {
  promise: Promise<T>;
  resolve(value: T | PromiseLike<T>): void;
  reject(reason?: unknown): void;
}

/** One step of an ordered run. */
export interface CoreOrderedPromiseData {
  func: (...params: any[]) => unknown;
  /** The value of `this` in the function. */
  context?: unknown;
  params?: unknown[];
  /** Whether the next step waits until this one has ended. */
  blocking?: boolean;
}

/** Milliseconds after which people wonder whether the app is still working. */
const SLOW_TIME = 8000;

export function promiseDefer<T = void>(): CorePromiseDefer<T> {
  const defer = {} as CorePromiseDefer<T>;
  defer.promise = new Promise((resolve, reject) => Object.assign(defer, { resolve, reject }));

  return defer;
}

/** Waits until all promises are settled, then rejects if one of them has failed. */
export async function allPromises(promises: readonly unknown[]): Promise<void> {
  const results = await Promise.allSettled(promises);
  const failed = results.find(result => result.status === 'rejected');

  if (failed) {
    throw failed.reason;
  }
}

/** Waits for those values that are promises. Without any, returns at once, even for thousands. */
export function allValues<T>(values: readonly (T | Promise<T>)[]): Promise<T[]> | T[] {
  // Promises of site scripts are native ones, and not instances of the patched class.
  return values.some(value => typeof (value as Promise<T> | undefined)?.then === 'function')
    ? Promise.all(values)
    : (values as T[]);
}

/** Calls the steps in order. After an error the others still run, and the promise rejects at the end. */
export async function executeOrderedPromises(steps: readonly CoreOrderedPromiseData[]): Promise<void> {
  const running: Promise<unknown>[] = [];

  for (const { func, context, params = [], blocking } of steps) {
    const step = (async () => func.apply(context, params))();
    running.push(step);

    if (blocking) {
      await promiseWorks(step);
    }
  }

  await allPromises(running);
}

export async function promiseWorks(promise: unknown): Promise<boolean> {
  try {
    await promise;

    return true;
  } catch {
    return false;
  }
}

export async function promiseFails(promise: unknown): Promise<boolean> {
  return !(await promiseWorks(promise));
}

/** Returns the promise, and calls `tell` if it takes long. */
export function tellWhenSlow<T>(promise: Promise<T>, tell: () => void): Promise<T> {
  const timer = setTimeout(tell, SLOW_TIME);

  return promise.finally(() => clearTimeout(timer));
}

/**
 * Returns the result of a promise, or rejects with `{timeout: true}` if it takes too long. The operation itself
 * continues.
 *
 * @param time Milliseconds.
 */
export function timeoutPromise<T>(promise: T | PromiseLike<T>, time: number): Promise<Awaited<T>> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject({ timeout: true }), time);

    Promise.resolve(promise)
      .finally(() => clearTimeout(timer))
      .then(resolve as (value: T) => void, reject);
  });
}
