import { readBlob } from '@device/classes/read-blob';
import type {
  CoreDesktopDisk,
  CoreDesktopShell,
  CoreDesktopWindow,
  CoreDesktopWindowOptions,
} from '@device/shells';

/** Lets Node.js run an operation on the disk: see `scripts/lib/desktop-disk.mjs`. */
export type UseDisk = (operation: string, args: unknown[]) => Promise<any>;

/** A folder name with characters that people may use. */
export const FILES_FOLDER = '/C:/Users/Ayşe #1 (50%41)/Orvane/';

/** Simulates a desktop program around the app, on Windows. */
export class TestDesktop implements CoreDesktopShell {
  readonly versions = { shell: '1.0' };
  readonly arch = 'x64';
  readonly filesFolder = FILES_FOLDER;
  readonly disk: CoreDesktopDisk;

  badge = 0;
  /** The notifications of the app, as they are passed to the system. */
  readonly toasts: string[] = [];
  /** Files that were opened in other programs. */
  readonly openedPaths: string[] = [];
  /** Files that were shown in their folder instead. */
  readonly shownPaths: string[] = [];
  /** Addresses that were opened in the system's browser. */
  readonly openedAddresses: string[] = [];
  readonly windows: TestDesktopWindow[] = [];
  cookiesCleared: Promise<void> = Promise.resolve();

  constructor(useDisk: UseDisk) {
    const folderMade = useDisk('makeFolder', [FILES_FOLDER]);
    this.disk = makeDisk((...question) => folderMade.then(() => useDisk(...question)));
  }

  getOSName(): string {
    return 'win32';
  }

  getLocale(): string {
    return 'en-US';
  }

  getBadgeCount(): number {
    return this.badge;
  }

  setBadgeCount(count: number): boolean {
    this.badge = count;

    return true;
  }

  openExternal(url: string): boolean {
    return this.openedAddresses.push(url) > 0;
  }

  openPath(path: string): boolean {
    return this.openedPaths.push(path) > 0;
  }

  showInFolder(path: string): void {
    this.shownPaths.push(path);
  }

  openWindow(options: CoreDesktopWindowOptions): CoreDesktopWindow {
    const opened = new TestDesktopWindow(options);
    this.windows.push(opened);

    return opened;
  }

  clearCookies(): Promise<void> {
    return this.cookiesCleared;
  }

  getWorkArea(): { width?: number; height?: number } | undefined {
    return { width: 1920 };
  }

  showToast(xml: string): void {
    this.toasts.push(xml);
  }

  on(): void {}

  send(): void {}
}

export class TestDesktopWindow implements CoreDesktopWindow {
  readonly loaded: string[] = [];
  private readonly listeners: Record<string, ((url: string) => void)[]> = {};

  constructor(readonly options: CoreDesktopWindowOptions) {}

  load(url: string): void {
    this.loaded.push(url);
  }

  close(): void {
    this.tell('closed');
  }

  show(): void {}

  hide(): void {}

  on(event: string, listener: (url: string) => void): void {
    (this.listeners[event] ??= []).push(listener);
  }

  tell(event: 'loadstart' | 'loadstop' | 'closed', url = ''): void {
    this.listeners[event]?.forEach(listener => listener(url));
  }
}

/** Simulates a desktop program for the rest of a unit test, or of its file. */
export function startDesktop(): TestDesktop {
  const desktop = new TestDesktop(async (...question) => {
    const answer = await fetch('/desktop-disk', { method: 'POST', body: JSON.stringify(question) });
    if (!answer.ok) {
      throw new Error(await answer.text());
    }

    return answer.json();
  });
  window.orvaneDesktop = desktop;

  return desktop;
}

function makeDisk(useDisk: UseDisk): CoreDesktopDisk {
  const operation =
    (name: string) =>
    (...args: unknown[]) =>
      useDisk(name, args);

  return {
    getStatus: operation('getStatus'),
    list: operation('list'),
    makeFolder: operation('makeFolder'),
    makeFile: operation('makeFile'),
    async read(...args) {
      return Uint8Array.from(await useDisk('read', args), (character: string) => character.charCodeAt(0));
    },
    async write(path, position, data) {
      const text = await readBlob(new Blob([data as BlobPart]), 'readAsBinaryString');
      await useDisk('write', [path, position, text]);
    },
    truncate: operation('truncate'),
    copy: operation('copy'),
    move: operation('move'),
    remove: operation('remove'),
    getFreeSpace: operation('getFreeSpace'),
  };
}
