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

it('keeps a new version with the chosen language, and small files come together', async () => {
  const site: Record<string, string> = {
    'app-files.json': JSON.stringify({
      version: '2',
      files: ['index.html', 'a.svg', 'page-ABCDEFGH.js'],
      chosenTexts: ['lang/de.json', 'lang/tr.json'],
    }),
    'small-files.json': '{ "a.svg": ["image/svg+xml", "<svg/>"] }',
    'index.html': 'front page',
    'page-ABCDEFGH.js': 'script',
    'lang/de.json': 'Deutsch',
    'lang/tr.json': 'Türkçe',
  };
  const network = vi.fn(async (url: string) => new Response(site[url.slice(SCOPE.length)]));
  vi.stubGlobal('fetch', network);
  const cache = await caches.open('app');
  await cache.put(`${SCOPE}old.svg`, new Response('old'));
  const files = new AppFiles(SCOPE);
  await files.update('tr');
  await files.update('tr');

  const read = async (name: string) => (await cache.match(SCOPE + name))?.text();
  expect(
    await Promise.all(['index.html', 'a.svg', 'page-ABCDEFGH.js', 'lang/tr.json', 'old.svg'].map(read)),
  ).toEqual(['front page', '<svg/>', 'script', 'Türkçe', undefined]);
  expect((await cache.match(`${SCOPE}a.svg`))?.headers.get('Content-Type')).toBe('image/svg+xml');
  // The second time only the list is asked for.
  expect(network).toHaveBeenCalledTimes(6);

  await files.update('de');
  expect(await Promise.all(['lang/de.json', 'lang/tr.json', 'a.svg'].map(read))).toEqual([
    'Deutsch',
    undefined,
    '<svg/>',
  ]);

  network.mockRejectedValue(new TypeError('No connection'));
  // Style sheets ask for their pictures with a version.
  const answer = await files.answer(new Request(`${SCOPE}a.svg?ver=1.2`));
  expect(await answer.text()).toBe('<svg/>');
});
