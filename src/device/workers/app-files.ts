import { inParallel } from '../classes/in-parallel';

interface AppFileList {
  version: string;
  /** Addresses, seen from the app's own. */
  files: string[];
  /** The texts of languages, of which only those of the chosen one are kept. */
  chosenTexts: string[];
}

type SmallFiles = Record<string, SmallFile | undefined>;
type SmallFile = [type: string, text: string];

const CACHE = 'app';
/** The build writes it. Without it nothing is kept. */
const LIST = 'app-files.json';
/** Holds hundreds of the files, by their addresses. */
const SMALL_FILES = 'small-files.json';
/** How long the network may take before a kept file goes in its place, in milliseconds. */
const PATIENCE = 400;
/** How long a slow line isn't asked again. */
const SLOW_TIME = 10_000;
const PARALLEL_DOWNLOADS = 6;

/** Keeps the app's own files in the browser, so that the app opens and all its pages load without a connection. */
export class AppFiles {
  private slowUntil = 0;

  /** @param scope The app's own address. */
  constructor(private readonly scope: string) {}

  /** Whether the request may be for a file of the app. */
  includes({ method, url }: Request): boolean {
    return method === 'GET' && url.startsWith(this.scope);
  }

  async answer(request: Request): Promise<Response> {
    const kept = await this.find(request);
    if (!kept) {
      return fetch(request);
    }
    if (isLasting(request.url) || Date.now() < this.slowUntil) {
      return kept;
    }

    const answer = fetch(request).then(
      response => (response.ok ? response : kept),
      () => kept,
    );
    const patience = new Promise<Response>(resolve => {
      const timer = setTimeout(() => {
        this.slowUntil = Date.now() + SLOW_TIME;
        resolve(kept);
      }, PATIENCE);
      void answer.then(() => clearTimeout(timer));
    });

    return Promise.race([answer, patience]);
  }

  /**
   * Fetches what is new since the last time. The files of the version before stay: its page may still be open.
   *
   * @param language The one that the user has chosen.
   */
  async update(language: string): Promise<void> {
    const answer = await fetch(this.absolute(LIST), { cache: 'no-store' });
    if (!answer.ok) {
      return;
    }
    const cache = await caches.open(CACHE);
    const before: AppFileList | undefined = await (await cache.match(this.absolute(LIST)))?.json();
    const { version, files, chosenTexts }: AppFileList = await answer.clone().json();
    const texts = chosenTexts.filter(file => file.endsWith(`/${language}.json`));
    const isNew = before?.version !== version;
    if (!isNew && (await this.hasAll(cache, texts))) {
      return;
    }

    const needed = new Set(
      [LIST, ...files, ...texts, ...(before?.files ?? [])].map(file => this.absolute(file)),
    );
    for (const request of await cache.keys()) {
      if (!needed.has(request.url)) {
        await cache.delete(request);
      }
    }
    const smallAnswer = await fetch(this.absolute(SMALL_FILES), { cache: 'no-cache' });
    const smallFiles: SmallFiles = smallAnswer.ok ? await smallAnswer.json() : {};
    await inParallel(
      isNew ? [...texts, ...files] : texts,
      file => this.keep(cache, this.absolute(file), smallFiles[file]),
      PARALLEL_DOWNLOADS,
    );
    // Written last: an interrupted download begins again.
    await cache.put(this.absolute(LIST), answer);
  }

  private async hasAll(cache: Cache, files: string[]): Promise<boolean> {
    const kept = await Promise.all(files.map(file => cache.match(this.absolute(file))));

    return kept.every(answer => answer);
  }

  private async keep(cache: Cache, url: string, smallFile?: SmallFile): Promise<void> {
    if (isLasting(url) && (await cache.match(url))) {
      return;
    }
    if (smallFile) {
      const [type, text] = smallFile;
      await cache.put(url, new Response(text, { headers: { 'Content-Type': type } }));

      return;
    }
    // The browser has just loaded many of the lasting ones.
    const answer = await fetch(url, { cache: isLasting(url) ? 'force-cache' : 'no-cache' });
    if (!answer.ok) {
      throw new Error(`The site of the app answers ${answer.status} for ${url}`);
    }
    // Everybody who looks into the cache waits while something is put there, so it must have arrived.
    await cache.put(url, new Response(await answer.blob(), answer));
  }

  private async find(request: Request): Promise<Response | undefined> {
    // Style sheets ask for some files with a version, which the list doesn't name.
    const [address] = request.url.split(/[?#]/);
    const isFrontPage = request.mode === 'navigate' && address === this.scope;

    return caches.match(isFrontPage ? this.absolute('index.html') : address, { cacheName: CACHE });
  }

  private absolute(file: string): string {
    return new URL(file, this.scope).href;
  }
}

/** Names with a hash in them never change their content. */
function isLasting(url: string): boolean {
  return /-[A-Z0-9]{8}\.\w+$/.test(url);
}
