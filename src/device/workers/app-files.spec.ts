import { AppFiles } from './app-files';

const SCOPE = 'https://app.test/';
const TEXTS = new Request(`${SCOPE}texts.json`);

afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  await caches.delete('app');
});

it('asks a quick network every time, and spares a slow one for a while', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const cache = await caches.open('app');
  await cache.put(TEXTS, new Response('kept'));
  const network = vi.fn(async () => new Response('new'));
  vi.stubGlobal('fetch', network);
  const files = new AppFiles(SCOPE);
  const read = async () => (await files.answer(TEXTS)).text();

  expect(await read()).toBe('new');
  vi.advanceTimersByTime(1000);
  expect(await read()).toBe('new');

  network.mockReturnValue(new Promise(() => {}));
  const answer = read();
  await vi.waitUntil(() => network.mock.calls.length === 3);
  vi.advanceTimersByTime(1000);
  expect(await answer).toBe('kept');
  expect(await read()).toBe('kept');
  expect(network).toHaveBeenCalledTimes(3);
});
