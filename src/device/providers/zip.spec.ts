// Builds for tests use the library's file for Node.js.
import { strToU8, zipSync } from 'fflate/browser';
import { CalledWorker } from '../classes/called-worker';
import { FileMock } from './file';
import { BrowserZip, ZipMock } from './zip';

describe.each([BrowserZip, ZipMock])('extracting an archive by %o', Zip => {
  const files = new FileMock();
  let base: string;

  beforeEach(async () => {
    const folder = await files.createDir(await files.load(), `test-${crypto.randomUUID()}`, true);
    base = folder.toURL();
    await files.createDir(base, 'out', true);
  });

  async function unzip(content: Record<string, string>, onProgress?: (event: object) => void) {
    const entries = Object.entries(content).map(([name, text]) => [name, strToU8(text)]);
    const archive = await files.writeFile(base, 'a.zip', new Blob([zipSync(Object.fromEntries(entries))]));
    await new Zip(files).unzip(archive.toURL(), `${base}out/`, onProgress, { unwanted: /^unwanted\// });
  }

  it('extracts every file to its path', async () => {
    const reports: any[] = [];
    await unzip(
      {
        'index.html': 'page',
        'img/ö b.svg': 'picture',
        'img\\c.svg': 'drawing',
        'a/b/': '',
        'unwanted/a.json': '',
      },
      event => reports.push(event),
    );
    expect((await files.listDir(base, 'out')).map(({ name }) => name).sort()).toEqual([
      'a',
      'img',
      'index.html',
    ]);

    expect(await files.readAsText(`${base}out`, 'index.html')).toBe('page');
    expect(await files.readAsText(`${base}out/img`, 'ö b.svg')).toBe('picture');
    expect(await files.readAsText(`${base}out/img`, 'c.svg')).toBe('drawing');
    expect(await files.checkDir(`${base}out`, 'a/b')).toBe(true);
    expect(reports.at(-1).loaded).toBe(reports.at(-1).total);
  });

  it.each(['../evil.txt', 'a/../../evil.txt', '/evil.txt', 'C:/evil.txt', '..\\evil.txt', '\\evil.txt'])(
    'extracts nothing from an archive with the path %s',
    async path => {
      await expect(unzip({ 'good.txt': '', [path]: '' })).rejects.toBeTruthy();

      expect(await files.listDir(base, 'out')).toEqual([]);
      expect((await files.listDir(base, '')).map(({ name }) => name).sort()).toEqual(['a.zip', 'out']);
    },
  );
});

/** Simulates Firefox on a full disk. */
const WRITE_LESS = `
  const { write } = FileSystemSyncAccessHandle.prototype;
  FileSystemSyncAccessHandle.prototype.write = function (data, options) {
    return write.call(this, data.slice(1), options);
  };`;

it.each([
  ['folders', { kind: 'unzip', archive: new File([zipSync({ a: strToU8('a') })], ''), folder: ['full'] }],
  ['file-writer', { path: ['full'], position: 0, data: 'a' }],
])('recognises a full disk if the browser silently drops data: %s', async (name, work) => {
  const { Worker } = window;
  vi.stubGlobal('Worker', function (address: URL, options: WorkerOptions) {
    const code = new Blob([`${WRITE_LESS} import '${address}'`], { type: 'text/javascript' });

    return new Worker(URL.createObjectURL(code), options);
  });
  await (await navigator.storage.getDirectory()).getFileHandle('full', { create: true });

  const worker = new CalledWorker<object, unknown>(name);
  await expect(worker.call(work)).rejects.toMatchObject({ name: 'QuotaExceededError' });
  vi.unstubAllGlobals();
});
