/** An operation that is settled by hand. The first settlement counts. */
export interface CorePromiseDefer<T = void> {
  promise: Promise<T>;
  resolve(value: T | PromiseLike<T>): void;
  reject(reason?: unknown): void;
}

/** One step of an ordered run. */
export interface CoreOrderedPromiseData {
  func: (...params: any[]) => unknown;
  /** The object that the function runs on. */
  context?: unknown;
  params?: unknown[];
  /** Whether the next step waits until this one is over. */
  blocking?: boolean;
}

/** Milliseconds after which people wonder whether anything still happens. */
const SLOW_TIME = 8000;

export function promiseDefer<T = void>(): CorePromiseDefer<T> {
  const defer = {} as CorePromiseDefer<T>;
  defer.promise = new Promise((resolve, reject) => Object.assign(defer, { resolve, reject }));

  return defer;
}

/** Waits until every operation is over, then fails if one of them failed. */
export async function allPromises(promises: readonly unknown[]): Promise<void> {
  const results = await Promise.allSettled(promises);
  const failed = results.find(result => result.status === 'rejected');

  if (failed) {
    throw failed.reason;
  }
}

/** Waits for the values that are still to come. Where all are there, a thousand of them cost nothing. */
export function allValues<T>(values: readonly (T | Promise<T>)[]): Promise<T[]> | T[] {
  // Promises of site scripts are the browser's own, and no instances of the patched class.
  return values.some(value => typeof (value as Promise<T> | undefined)?.then === 'function')
    ? Promise.all(values)
    : (values as T[]);
}

/** Calls the steps in order. A step that fails holds back nothing, but makes the whole run fail in the end. */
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

/** Passes on an outcome, and calls `tell` when it is long in coming. */
export function tellWhenSlow<T>(promise: Promise<T>, tell: () => void): Promise<T> {
  const timer = setTimeout(tell, SLOW_TIME);

  return promise.finally(() => clearTimeout(timer));
}

/**
 * The outcome of an operation, or the failure `{timeout: true}` when it takes longer than the time allowed. The
 * operation itself goes on.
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
