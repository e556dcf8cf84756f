import { encodeLocalPath, localPath } from '@providers/file/local-path';
import { localFilesBase } from '@providers/file/local-url';
import type { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import type { CoreFileMetadata, CoreFileResolver, CoreFileWriter } from '../devices/file';
import type { CoreDesktopDisk, CoreDesktopShell } from '../shells';
import { answerServiceWorker } from './disk-answers';
import { CoreFileErrorCode, fileError, ignoreMissing, toFileError } from './file-error';
import { FileWriterMock } from './file-writer';
import { CoreFileStorage, CoreStoredKind, findEntry, report } from './filesystem';
import { localAddressesReady } from './local-addresses';
import { isWithin } from './stored-folders';
import { finishOrDiscard, isLeftOver, isUnfinished } from './unfinished';

/** Number of bytes that are read at a time. */
const PART_SIZE = 4 * 1024 * 1024;

/** Names and characters that no system allows, and those that Windows doesn't allow. */
const IMPOSSIBLE = /^\.{0,2}$|[/\\\0]/;
const REFUSED_BY_WINDOWS = /[<>:"|?*]|[. ]$/g;

/**
 * Prepares the program's folder for files. Returns a function that finds their entries by address or by path on the disk.
 */
export function openDesktopFiles(
  shell: CoreDesktopShell,
  mimetypeUtils: CoreMimetypeUtilsProvider,
): CoreFileResolver {
  const storage = new DesktopStorage(shell, mimetypeUtils);
  answerServiceWorker(storage);
  const find = async (url: string) => {
    const path = storage.findPath(url);
    if (!path) {
      throw fileError(CoreFileErrorCode.NOT_FOUND_ERR);
    }
    await localAddressesReady();

    return findEntry(storage, path);
  };

  return (url, success, failure) => report(find(url), success, failure);
}

/** The app's folder on the disk. No path can lead out of it: addresses of files may come from texts of other users. */
export class DesktopStorage implements CoreFileStorage {
  private readonly disk: CoreDesktopDisk;
  private readonly root: string;

  constructor(
    shell: CoreDesktopShell,
    private readonly mimetypeUtils: CoreMimetypeUtilsProvider,
  ) {
    this.disk = shell.disk;
    this.root = shell.filesFolder;
  }

  /** Returns the path of a file as a list of names, or undefined if the file is outside the folder. */
  findPath(url: string): string[] | undefined {
    const start = [localFilesBase(), this.toInternalURL([]), this.root].find(base => url.startsWith(base));

    return start === undefined ? undefined : localPath(url.slice(start.length));
  }

  toFullPath(path: string[]): string {
    if (path.some(name => IMPOSSIBLE.test(name))) {
      throw fileError(CoreFileErrorCode.ENCODING_ERR);
    }

    return this.root + path.map(escapeName).join('/');
  }

  toURL(path: string[]): string {
    return localFilesBase() + encodeLocalPath(path);
  }

  toInternalURL(path: string[]): string {
    const url = new URL('file:///');
    url.pathname = this.toFullPath(path).replaceAll('%', '%25');

    return url.href;
  }

  async find(path: string[]): Promise<CoreStoredKind | undefined> {
    const status = await this.disk.getStatus(this.toFullPath(path)).catch(asMissing);

    return status && (status.isFolder ? 'directory' : 'file');
  }

  async open(path: string[], kind: CoreStoredKind, create = false): Promise<void> {
    const found = await this.find(path);
    if (found && found !== kind) {
      throw fileError(CoreFileErrorCode.TYPE_MISMATCH_ERR);
    }
    if (!found && !create) {
      throw fileError(CoreFileErrorCode.NOT_FOUND_ERR);
    }
    if (!found) {
      const folder = kind === 'file' ? path.slice(0, -1) : path;
      await this.disk.makeFolder(this.toFullPath(folder));
      if (kind === 'file') {
        await this.disk.makeFile(this.toFullPath(path));
      }
    }
  }

  /** Leaves out unfinished files: they must not be taken for complete ones. */
  async list(path: string[]): Promise<{ name: string; kind: CoreStoredKind }[]> {
    const entries = await this.disk.list(this.toFullPath(path));
    for (const { name } of entries.filter(entry => isLeftOver(entry.name))) {
      await this.disk.remove(this.toFullPath([...path, name]), true).catch(() => undefined);
    }

    return entries
      .filter(({ name }) => !isUnfinished(name))
      .map(({ name, isFolder }) => ({ name: localPath(name)[0], kind: isFolder ? 'directory' : 'file' }));
  }

  async getMetadata(path: string[]): Promise<CoreFileMetadata> {
    const { isFolder, size, modified } = await this.disk.getStatus(this.toFullPath(path));

    return { size: isFolder ? 0 : size, modificationTime: new Date(modified) };
  }

  async read(path: string[]): Promise<File> {
    const fullPath = this.toFullPath(path);
    const { size, modified } = await this.disk.getStatus(fullPath);
    const parts: Blob[] = [];
    for (let start = 0; start < size; start += PART_SIZE) {
      // The browser can move large blobs out of memory, but not arrays.
      parts.push(new Blob([await this.disk.read(fullPath, start, Math.min(start + PART_SIZE, size))]));
    }

    return new File(parts, path.at(-1)!, { type: this.getType(path), lastModified: modified });
  }

  readPart(path: string[], from: number, to: number): Promise<Uint8Array> {
    return this.disk.read(this.toFullPath(path), from, to);
  }

  /** Empty if unknown. */
  getType(path: string[]): string {
    const extension = this.mimetypeUtils.getFileExtension(path.at(-1)!);

    return this.mimetypeUtils.getMimeType(extension) ?? '';
  }

  async replaceContent(path: string[], content: ReadableStream<Uint8Array>): Promise<void> {
    await this.open(path, 'file');
    await this.makeBeside(path, async place => {
      await this.disk.makeFile(place);
      let position = 0;
      for await (const part of content) {
        await this.disk.write(place, position, part);
        position += part.length;
      }
    });
  }

  async createWriter(path: string[]): Promise<CoreFileWriter> {
    const place = this.toFullPath(path);
    const { size } = await this.disk.getStatus(place);

    return new FileWriterMock(size, async (position, data) => {
      if (data === undefined) {
        await this.disk.truncate(place, position);

        return 0;
      }
      const bytes = new Uint8Array(await new Response(data).arrayBuffer());
      await this.disk.write(place, position, bytes);

      return bytes.length;
    });
  }

  async copy(from: string[], to: string[]): Promise<void> {
    if (await this.isTransfer(from, to)) {
      await this.makeBeside(to, place => this.disk.copy(this.toFullPath(from), place));
    }
  }

  async move(from: string[], to: string[]): Promise<void> {
    if (await this.isTransfer(from, to)) {
      await this.disk.move(this.toFullPath(from), this.toFullPath(to));
    }
  }

  async remove(path: string[], withContents: boolean): Promise<void> {
    if (!path.length) {
      throw fileError(CoreFileErrorCode.NO_MODIFICATION_ALLOWED_ERR);
    }
    await this.disk.remove(this.toFullPath(path), withContents);
  }

  /** Whether source and target are different. Rejects if the target is inside the source. */
  private async isTransfer(from: string[], to: string[]): Promise<boolean> {
    if (!(await this.find(from))) {
      throw fileError(CoreFileErrorCode.NOT_FOUND_ERR);
    }
    const isSame = isWithin(to, from) && isWithin(from, to);
    if (!isSame && isWithin(to, from)) {
      throw fileError(CoreFileErrorCode.INVALID_MODIFICATION_ERR);
    }

    return !isSame;
  }

  private makeBeside(path: string[], make: (place: string) => Promise<void>): Promise<void> {
    const placeOf = (name: string) => this.toFullPath([...path.slice(0, -1), name]);

    return finishOrDiscard(
      async name => {
        await make(placeOf(name));
        await this.disk.move(placeOf(name), this.toFullPath(path));
      },
      name => this.disk.remove(placeOf(name), true),
    );
  }
}

function asMissing(error: unknown): undefined {
  return ignoreMissing(toFileError(error));
}

/** `localPath` decodes these characters again. */
function escapeName(name: string): string {
  return name.replace(REFUSED_BY_WINDOWS, character => `%${character.charCodeAt(0).toString(16)}`);
}
