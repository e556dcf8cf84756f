import { localPath } from '@providers/file/local-path';
import type {
  CoreFileData,
  CoreFileEntry,
  CoreFileFileEntry,
  CoreFileFlags,
  CoreFileMetadata,
  CoreFileWriter,
  CoreFolderEntry,
  CoreFolderReader,
} from '../devices/file';
import { CoreFileErrorCode, fileError, toFileError } from './file-error';

type Success<T> = (value: T) => void;
type Failure = (error: any) => void;

export type CoreStoredKind = 'file' | 'directory';

/** The storage of the app's files. A path is the list of names from the app's folder on. */
export interface CoreFileStorage {
  /** The path from the root of the device's file system. */
  toFullPath(path: string[]): string;
  /** An address that pages of the app can load. */
  toURL(path: string[]): string;
  /** An address that other programs on the device can load, if there are any. */
  toInternalURL(path: string[]): string;
  /** Returns undefined if nothing exists there. */
  find(path: string[]): Promise<CoreStoredKind | undefined>;
  /** Rejects if an entry of another kind exists, or if none exists and `create` isn't set. */
  open(path: string[], kind: CoreStoredKind, create?: boolean): Promise<unknown>;
  list(path: string[]): Promise<{ name: string; kind: CoreStoredKind }[]>;
  getMetadata(path: string[]): Promise<CoreFileMetadata>;
  read(path: string[]): Promise<File>;
  /** Replaces the whole content when all of the new content has been written. */
  replaceContent(path: string[], content: ReadableStream<Uint8Array>): Promise<void>;
  createWriter(path: string[]): Promise<CoreFileWriter>;
  /**
   * Copies a file, replacing an existing one, or a folder with its contents. The target folder must be missing or empty.
   */
  copy(from: string[], to: string[]): Promise<void>;
  /** Like `copy`, but removes the source. */
  move(from: string[], to: string[]): Promise<void>;
  remove(path: string[], withContents: boolean): Promise<void>;
}

export async function findEntry(storage: CoreFileStorage, path: string[]): Promise<CoreFileEntry> {
  const kind = await storage.find(path);
  if (!kind) {
    throw fileError(CoreFileErrorCode.NOT_FOUND_ERR);
  }

  return makeEntry(storage, path, kind);
}

/** Calls one of the two callbacks with the result. */
export function report<T>(outcome: Promise<T>, success?: Success<T>, failure?: Failure): void {
  outcome.then(
    value => success?.(value),
    (error: unknown) => failure?.(toFileError(error)),
  );
}

function makeEntry(
  storage: CoreFileStorage,
  path: string[],
  kind: CoreStoredKind,
): FileEntryMock | DirectoryEntryMock {
  return kind === 'file' ? new FileEntryMock(storage, path) : new DirectoryEntryMock(storage, path);
}

/** An entry only contains its path. If the file is removed, the entry stays, but its operations fail. */
abstract class EntryMock implements CoreFileEntry {
  abstract readonly isFile: boolean;
  abstract readonly isDirectory: boolean;
  readonly name: string;

  constructor(
    protected readonly storage: CoreFileStorage,
    readonly path: string[],
  ) {
    this.name = path.at(-1) ?? '';
  }

  get fullPath(): string {
    return this.storage.toFullPath(this.path);
  }

  toURL(): string {
    return this.storage.toURL(this.path);
  }

  toInternalURL(): string {
    return this.storage.toInternalURL(this.path);
  }

  copyTo(
    parent: CoreFolderEntry,
    newName?: string | null,
    success?: Success<CoreFileEntry>,
    failure?: Failure,
  ): void {
    report(this.transfer('copy', parent, newName), success, failure);
  }

  moveTo(
    parent: CoreFolderEntry,
    newName?: string | null,
    success?: Success<CoreFileEntry>,
    failure?: Failure,
  ): void {
    report(this.transfer('move', parent, newName), success, failure);
  }

  remove(success?: () => void, failure?: Failure): void {
    report(this.storage.remove(this.path, false), success, failure);
  }

  getMetadata(success?: Success<CoreFileMetadata>, failure?: Failure): void {
    report(this.storage.getMetadata(this.path), success, failure);
  }

  getParent(success?: Success<CoreFolderEntry>, failure?: Failure): void {
    const path = this.path.slice(0, -1);
    report(
      this.storage.open(path, 'directory').then(() => new DirectoryEntryMock(this.storage, path)),
      success,
      failure,
    );
  }

  setMetadata(_success?: () => void, failure?: Failure): void {
    failure?.('Not supported');
  }

  private async transfer(
    kind: 'copy' | 'move',
    parent: CoreFolderEntry,
    newName: string | null | undefined,
  ): Promise<CoreFileEntry> {
    const path = [...(parent as DirectoryEntryMock).path, ...localPath(newName || this.name)];
    await this.storage[kind](this.path, path);

    return makeEntry(this.storage, path, this.isFile ? 'file' : 'directory');
  }
}

class DirectoryEntryMock extends EntryMock implements CoreFolderEntry {
  readonly isFile = false;
  readonly isDirectory = true;

  override get fullPath(): string {
    return withSlash(super.fullPath);
  }

  override toURL(): string {
    return withSlash(super.toURL());
  }

  override toInternalURL(): string {
    return withSlash(super.toInternalURL());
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
    return new DirectoryReaderMock(this.storage, this.path);
  }

  removeRecursively(success?: () => void, failure?: Failure): void {
    report(this.storage.remove(this.path, true), success, failure);
  }

  private async getChild(
    relativePath: string,
    kind: CoreStoredKind,
    { create, exclusive }: CoreFileFlags = {},
  ): Promise<CoreFileEntry> {
    const path = [...this.path, ...localPath(relativePath)];
    if (create && exclusive && (await this.storage.find(path))) {
      throw fileError(CoreFileErrorCode.PATH_EXISTS_ERR);
    }
    await this.storage.open(path, kind, create);

    return makeEntry(this.storage, path, kind);
  }
}

class DirectoryReaderMock implements CoreFolderReader {
  private isRead = false;

  constructor(
    private readonly storage: CoreFileStorage,
    private readonly path: string[],
  ) {}

  readEntries(success?: Success<CoreFileEntry[]>, failure?: Failure): void {
    report(this.isRead ? Promise.resolve([]) : this.list(), success, failure);
    this.isRead = true;
  }

  private async list(): Promise<CoreFileEntry[]> {
    const entries = await this.storage.list(this.path);

    return entries.map(({ name, kind }) => makeEntry(this.storage, [...this.path, name], kind));
  }
}

class FileEntryMock extends EntryMock implements CoreFileFileEntry {
  readonly isFile = true;
  readonly isDirectory = false;

  file(success?: Success<File>, failure?: Failure): void {
    report(this.storage.read(this.path), success, failure);
  }

  replaceContent(data: CoreFileData | ReadableStream, success?: () => void, failure?: Failure): void {
    const content = data instanceof ReadableStream ? data : new Blob([data]).stream();
    report(this.storage.replaceContent(this.path, content), success, failure);
  }

  createWriter(success?: Success<CoreFileWriter>, failure?: Failure): void {
    report(this.storage.createWriter(this.path), success, failure);
  }
}

function withSlash(address: string): string {
  return address.replace(/\/?$/, '/');
}
