import { settle } from '@testing/settle';
import { allPromises, executeOrderedPromises, promiseDefer, tellWhenSlow, timeoutPromise } from './async';

it('waiting for all continues after an error', async () => {
  const slow = promiseDefer();
  let isOver = false;
  const all = allPromises([Promise.reject(new Error('first')), slow.promise]).finally(() => (isOver = true));
  const failure = expect(all).rejects.toThrow('first');
  await settle();
  expect(isOver).toBe(false);

  slow.resolve();
  await failure;
});

it('an ordered run only waits for blocking steps, and for all of them at the end', async () => {
  const log: string[] = [];
  const slow = promiseDefer();
  const step = (name: string, blocking: boolean, result?: unknown) => ({
    func: (...params: string[]) => {
      log.push(...params);

      return result;
    },
    params: [name],
    blocking,
  });
  const run = executeOrderedPromises([
    step('fails', true, Promise.reject(new Error('broken'))),
    step('slow', false, slow.promise),
    step('last', false),
  ]).finally(() => log.push('over'));
  const failure = expect(run).rejects.toThrow('broken');
  await settle();
  expect(log).toEqual(['fails', 'slow', 'last']);

  slow.resolve();
  await failure;
  expect(log).toContain('over');
});

it('a time limit ends the waiting, not the work', async () => {
  await expect(timeoutPromise(new Promise(() => {}), 5)).rejects.toEqual({ timeout: true });
  expect(await timeoutPromise(Promise.resolve('done'), 5)).toBe('done');
});

it('only reports work that takes long', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const tell = vi.fn();
  await tellWhenSlow(Promise.resolve(), tell);
  vi.advanceTimersByTime(60_000);
  expect(tell).not.toHaveBeenCalled();

  void tellWhenSlow(new Promise(() => {}), tell);
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(tell).toHaveBeenCalledOnce();
});
