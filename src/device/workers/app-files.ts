import { inParallel } from '../classes/in-parallel';

interface AppFileList {
  version: string;
  /** Addresses, seen from the app's own. */
  files: string[];
  /** Hundreds of others, one after another in few files. Keeping each by itself would take seconds. */
  packs: Pack[];
  /** The texts of languages, of which only those of the chosen one are kept. */
  chosenTexts: string[];
}

interface Pack {
  name: string;
  /** For each file its media type, and where in the pack it begins and ends. */
  places: Record<string, [type: string, start: number, end: number] | undefined>;
  /** Whether it is only kept when one of its files has been asked for. */
  isLater?: boolean;
}

const CACHE = 'app';
/** The build writes it. Without it nothing is kept. */
const LIST = 'app-files.json';
/** The list of the version before, whose page may still be open. */
const LIST_BEFORE = 'app-files-before.json';
/** How long the network may take before a kept file goes in its place, in milliseconds. */
const PATIENCE = 400;
/** How long a slow line isn't asked again. */
const SLOW_TIME = 10_000;
const PARALLEL_DOWNLOADS = 6;
/** The first request for one of the player's files has all of them kept. */
const PLAYER = 'h5p/';

/** Keeps the app's own files in the browser, so that the app opens and all its pages load without a connection. */
export class AppFiles {
  private slowUntil = 0;
  private packs?: Promise<[Pack, Blob][]>;
  private updating?: Promise<void>;

  /** @param scope The app's own address. */
  constructor(private readonly scope: string) {}

  /** Whether the request may be for a file of the app. */
  includes({ method, url }: Request): boolean {
    return method === 'GET' && url.startsWith(this.scope);
  }

  async answer(request: Request): Promise<Response> {
    const kept = (await this.find(request)) ?? (await this.findPlayer(request).catch(() => undefined));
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
  update(language: string): Promise<void> {
    this.updating = this.fetchNew(language);

    return this.updating;
  }

  private async fetchNew(language: string): Promise<void> {
    const answer = await fetch(this.absolute(LIST), { cache: 'no-store' });
    if (!answer.ok) {
      return;
    }
    const cache = await caches.open(CACHE);
    const last = await this.readList(cache, LIST);
    const list: AppFileList = await answer.clone().json();
    const texts = list.chosenTexts.filter(file => file.endsWith(`/${language}.json`));
    const isNew = last?.version !== list.version;
    if (!isNew && (await this.hasAll(cache, texts))) {
      return;
    }

    const before = isNew ? last : await this.readList(cache, LIST_BEFORE);
    const needed = new Set(
      [LIST, LIST_BEFORE, ...texts, ...listFiles(list), ...listFiles(before)].map(file =>
        this.absolute(file),
      ),
    );
    for (const request of await cache.keys()) {
      if (!needed.has(request.url)) {
        await cache.delete(request);
      }
    }
    const hadAll = !!last && (await this.hasAll(cache, listFiles(last)));
    const later = hadAll ? [] : getPacks(list).flatMap(({ isLater, name }) => (isLater ? name : []));
    await inParallel(
      isNew ? [...texts, ...listFiles(list).filter(file => !later.includes(file))] : texts,
      file => this.keep(cache, this.absolute(file)),
      PARALLEL_DOWNLOADS,
    );
    if (isNew && before) {
      await cache.put(this.absolute(LIST_BEFORE), Response.json(before));
    }
    // Written last: an interrupted download begins again.
    await cache.put(this.absolute(LIST), answer);
    this.packs = undefined;
  }

  private async readList(cache: Cache, name: string): Promise<AppFileList | undefined> {
    return (await cache.match(this.absolute(name)))?.json();
  }

  private async hasAll(cache: Cache, files: string[]): Promise<boolean> {
    const kept = await Promise.all(files.map(file => cache.match(this.absolute(file))));

    return kept.every(answer => answer);
  }

  private async keep(cache: Cache, url: string): Promise<void> {
    if (isLasting(url) && (await cache.match(url))) {
      return;
    }
    // The browser has just loaded many of the lasting ones.
    const answer = await fetch(url, { cache: isLasting(url) ? 'force-cache' : 'no-cache' });
    if (!answer.ok) {
      throw new Error(`The site of the app answers ${answer.status} for ${url}`);
    }
    // Writing blocks all reads of the cache, so download the whole file first.
    await cache.put(url, new Response(await answer.blob(), answer));
  }

  private async find(request: Request): Promise<Response | undefined> {
    // Style sheets ask for some files with a version, which the list doesn't name.
    const [address] = request.url.split(/[?#]/);
    const isFrontPage = request.mode === 'navigate' && address === this.scope;

    return (
      (await caches.match(isFrontPage ? this.absolute('index.html') : address, { cacheName: CACHE })) ??
      this.unpack(address.slice(this.scope.length))
    );
  }

  /** Gives a file of the player once all of it is kept. */
  private async findPlayer({ url }: Request): Promise<Response | undefined> {
    const file = url.slice(this.scope.length);
    if (!file.startsWith(PLAYER)) {
      return undefined;
    }
    await this.updating;
    const cache = await caches.open(CACHE);
    const pack = getPacks(await this.readList(cache, LIST)).find(({ places }) => file in places);
    if (!pack) {
      return undefined;
    }
    await this.keep(cache, this.absolute(pack.name));
    this.packs = undefined;

    return this.unpack(file);
  }

  private async unpack(file: string): Promise<Response | undefined> {
    this.packs ??= this.findPacks().catch(() => {
      this.packs = undefined;

      return [];
    });
    for (const [{ places }, content] of await this.packs) {
      const place = Object.hasOwn(places, file) && places[file];
      if (place) {
        const [type, start, end] = place;

        return new Response(content.slice(start, end), { headers: { 'Content-Type': type } });
      }
    }

    return undefined;
  }

  /** The one of this version first. */
  private async findPacks(): Promise<[Pack, Blob][]> {
    const cache = await caches.open(CACHE);
    const lists = await Promise.all([LIST, LIST_BEFORE].map(name => this.readList(cache, name)));
    const packs = lists.flatMap(getPacks).map(async (pack): Promise<[Pack, Blob][]> => {
      const content = await cache.match(this.absolute(pack.name));

      return content ? [[pack, await content.blob()]] : [];
    });

    return (await Promise.all(packs)).flat();
  }

  private absolute(file: string): string {
    return new URL(file, this.scope).href;
  }
}

function listFiles(list: AppFileList | undefined): string[] {
  return [...(list?.files ?? []), ...getPacks(list).map(({ name }) => name)];
}

function getPacks(list: AppFileList | undefined): Pack[] {
  return list?.packs ?? [];
}

/** Names with a hash in them never change their content. */
function isLasting(url: string): boolean {
  return /-[A-Z0-9]{8}\.\w+$/.test(url);
}
