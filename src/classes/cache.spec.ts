import { CoreCache } from './cache';

it('cached values are fresh for five minutes, and can be read as outdated ones afterwards', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const cache = new CoreCache();
  const fresh = () => [cache.getValue('quiz', 'size'), cache.getValue('quiz', 'size', true)];

  expect(cache.setValue('quiz', 'size', 0)).toBe(0);
  vi.advanceTimersByTime(300_000);
  expect(fresh()).toEqual([0, 0]);
  vi.advanceTimersByTime(1);
  expect(fresh()).toEqual([undefined, 0]);

  cache.setValue('quiz', 'size', 5);
  cache.invalidate('quiz');
  expect(fresh()).toEqual([undefined, 5]);
  cache.clear();
  expect(fresh()).toEqual([undefined, undefined]);
  vi.useRealTimers();
});
