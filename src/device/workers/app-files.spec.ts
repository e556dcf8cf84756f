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

it('keeps a new version, of which small files come together', async () => {
  const site: Record<string, string> = {
    'app-files.json': '{ "version": "2", "files": ["index.html", "a.svg", "page-ABCDEFGH.js"] }',
    'small-files.json': '{ "a.svg": ["image/svg+xml", "<svg/>"] }',
    'index.html': 'front page',
    'page-ABCDEFGH.js': 'script',
  };
  const network = vi.fn(async (url: string) => new Response(site[url.slice(SCOPE.length)]));
  vi.stubGlobal('fetch', network);
  const cache = await caches.open('app');
  await cache.put(`${SCOPE}old.svg`, new Response('old'));
  const files = new AppFiles(SCOPE);
  await files.update();
  await files.update();

  const read = async (name: string) => (await cache.match(SCOPE + name))?.text();
  expect(await Promise.all(['index.html', 'a.svg', 'page-ABCDEFGH.js', 'old.svg'].map(read))).toEqual([
    'front page',
    '<svg/>',
    'script',
    undefined,
  ]);
  expect((await cache.match(`${SCOPE}a.svg`))?.headers.get('Content-Type')).toBe('image/svg+xml');
  // The second time only the list is asked for.
  expect(network).toHaveBeenCalledTimes(5);

  network.mockRejectedValue(new TypeError('No connection'));
  // Style sheets ask for their pictures with a version.
  const answer = await files.answer(new Request(`${SCOPE}a.svg?ver=1.2`));
  expect(await answer.text()).toBe('<svg/>');
});
