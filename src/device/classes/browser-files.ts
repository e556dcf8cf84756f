import { encodeLocalPath, localPath } from '@providers/file/local-path';
import { localFilesBase } from '@providers/file/local-url';
import type {
  CoreFileData,
  CoreFileEntry,
  CoreFileFileEntry,
  CoreFileFlags,
  CoreFileMetadata,
  CoreFileResolver,
  CoreFileWriter,
  CoreFolderEntry,
  CoreFolderReader,
} from '../devices/file';
import {
  copyStored,
  findStored,
  listStored,
  moveStored,
  openFile,
  openFolder,
  removeStored,
} from './browser-storage';
import { CoreFileErrorCode, fileError, toFileError } from './file-error';
import { BrowserFileWriter } from './file-writer';
import { localAddressesReady } from './local-addresses';

type Success<T> = (value: T) => void;
type Failure = (error: any) => void;

/** Finds the entry of an address below the base folder, or of a path from there ("/tmp/photo.jpg"). */
export const resolveBrowserFile: CoreFileResolver = (url, success, failure) => {
  report(findEntry(url), success, failure);
};

async function findEntry(url: string): Promise<CoreFileEntry> {
  const base = localFilesBase();
  if (!url.startsWith(base) && !url.startsWith('/')) {
    throw fileError(CoreFileErrorCode.NOT_FOUND_ERR);
  }
  const path = localPath(url.startsWith(base) ? url.slice(base.length) : url);
  const [found] = await Promise.all([findStored(path), localAddressesReady()]);
  if (!found) {
    throw fileError(CoreFileErrorCode.NOT_FOUND_ERR);
  }

  return makeEntry(path, found.kind);
}

function makeEntry(path: string[], kind: FileSystemHandleKind): BrowserFile | BrowserFolder {
  return kind === 'file' ? new BrowserFile(path) : new BrowserFolder(path);
}

/** An entry only knows its path. It stays usable whatever happens there; its operations may then fail. */
abstract class BrowserEntry implements CoreFileEntry {
  abstract readonly isFile: boolean;
  abstract readonly isDirectory: boolean;
  readonly name: string;

  /** @param path The names on the way from the base folder. */
  constructor(readonly path: string[]) {
    this.name = path.at(-1) ?? '';
  }

  get fullPath(): string {
    return `/${this.path.join('/')}`;
  }

  toURL(): string {
    return localFilesBase() + encodeLocalPath(this.path);
  }

  toInternalURL(): string {
    return this.toURL();
  }

  copyTo(
    parent: CoreFolderEntry,
    newName?: string | null,
    success?: Success<CoreFileEntry>,
    failure?: Failure,
  ): void {
    report(this.transfer(copyStored, parent, newName), success, failure);
  }

  moveTo(
    parent: CoreFolderEntry,
    newName?: string | null,
    success?: Success<CoreFileEntry>,
    failure?: Failure,
  ): void {
    report(this.transfer(moveStored, parent, newName), success, failure);
  }

  remove(success?: () => void, failure?: Failure): void {
    report(removeStored(this.path, false), success, failure);
  }

  getMetadata(success?: Success<CoreFileMetadata>, failure?: Failure): void {
    report(this.readMetadata(), success, failure);
  }

  getParent(success?: Success<CoreFolderEntry>, failure?: Failure): void {
    const path = this.path.slice(0, -1);
    report(
      openFolder(path).then(() => new BrowserFolder(path)),
      success,
      failure,
    );
  }

  setMetadata(_success?: () => void, failure?: Failure): void {
    failure?.('Not supported');
  }

  protected abstract readMetadata(): Promise<CoreFileMetadata>;

  private async transfer(
    work: (from: string[], to: string[]) => Promise<void>,
    parent: CoreFolderEntry,
    newName: string | null | undefined,
  ): Promise<CoreFileEntry> {
    const path = [...localPath(parent.fullPath), ...localPath(newName || this.name)];
    await work(this.path, path);

    return makeEntry(path, this.isFile ? 'file' : 'directory');
  }
}

class BrowserFolder extends BrowserEntry implements CoreFolderEntry {
  readonly isFile = false;
  readonly isDirectory = true;

  override get fullPath(): string {
    return `${super.fullPath}/`.replace('//', '/');
  }

  override toURL(): string {
    return `${super.toURL()}/`.replace(/\/\/$/, '/');
  }

  getDirectory(
    path: string,
    flags?: CoreFileFlags,
    success?: Success<CoreFolderEntry>,
    failure?: Failure,
  ): void {
    report(this.getChild(path, 'directory', flags), success as Success<CoreFileEntry>, failure);
  }

  getFile(
    path: string,
    flags?: CoreFileFlags,
    success?: Success<CoreFileFileEntry>,
    failure?: Failure,
  ): void {
    report(this.getChild(path, 'file', flags), success as Success<CoreFileEntry>, failure);
  }

  createReader(): CoreFolderReader {
    let listing: Promise<CoreFileEntry[]> | undefined;

    return {
      readEntries: (success, failure) => {
        report(listing ? Promise.resolve([]) : (listing = this.list()), success, failure);
      },
    };
  }

  removeRecursively(success?: () => void, failure?: Failure): void {
    report(removeStored(this.path, true), success, failure);
  }

  protected async readMetadata(): Promise<CoreFileMetadata> {
    await openFolder(this.path);

    return { size: 0 };
  }

  private async list(): Promise<CoreFileEntry[]> {
    const entries = await listStored(await openFolder(this.path));

    return entries.map(({ name, kind }) => makeEntry([...this.path, name], kind));
  }

  private async getChild(
    relativePath: string,
    kind: FileSystemHandleKind,
    { create, exclusive }: CoreFileFlags = {},
  ): Promise<CoreFileEntry> {
    const path = [...this.path, ...localPath(relativePath)];
    if (create && exclusive && (await findStored(path))) {
      throw fileError(CoreFileErrorCode.PATH_EXISTS_ERR);
    }
    await (kind === 'file' ? openFile(path, create) : openFolder(path, create));

    return makeEntry(path, kind);
  }
}

class BrowserFile extends BrowserEntry implements CoreFileFileEntry {
  readonly isFile = true;
  readonly isDirectory = false;

  file(success?: Success<File>, failure?: Failure): void {
    report(this.read(), success, failure);
  }

  replaceContent(data: CoreFileData | ReadableStream, success?: () => void, failure?: Failure): void {
    const replace = async () => {
      const content = data instanceof ReadableStream ? data : new Blob([data]).stream();
      // The browser writes beside the file, and takes the place of its content at the end.
      await content.pipeTo(await (await openFile(this.path)).createWritable());
    };
    report(replace(), success, failure);
  }

  createWriter(success?: Success<CoreFileWriter>, failure?: Failure): void {
    const makeWriter = async () => {
      const handle = await openFile(this.path);

      return new BrowserFileWriter(handle, (await handle.getFile()).size);
    };
    report(makeWriter(), success, failure);
  }

  protected async readMetadata(): Promise<CoreFileMetadata> {
    const { size, lastModified } = await this.read();

    return { size, modificationTime: new Date(lastModified) };
  }

  private async read(): Promise<File> {
    return (await openFile(this.path)).getFile();
  }
}

/** Calls one of the two functions with the outcome. */
function report<T>(outcome: Promise<T>, success?: Success<T>, failure?: Failure): void {
  outcome.then(
    value => success?.(value),
    (error: unknown) => failure?.(toFileError(error)),
  );
}
