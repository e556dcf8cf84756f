import { localFilesBase } from '@providers/file/local-url';
import { concatenatePaths } from '@providers/utils/text/plain';
import { resolveBrowserFile } from '../classes/browser-files';
import { CoreFileErrorCode, fileError, toFileError } from '../classes/file-error';
import { ReadMethod, readBlob } from '../classes/read-blob';
import type {
  CoreDeviceFile,
  CoreFileData,
  CoreFileEntry,
  CoreFileFileEntry,
  CoreFileFlags,
  CoreFileWriteOptions,
  CoreFileWriter,
  CoreFolderEntry,
  CoreFolderReader,
} from '../devices/file';

const BLOCK_SIZE = 1024 * 1024;

/** Local files, accessed through the entries of `window.resolveLocalFileSystemURL`. */
export class FileMock implements CoreDeviceFile {
  async load(): Promise<string> {
    if (!navigator.storage?.getDirectory) {
      throw new Error('This browser has no private file system');
    }
    window.resolveLocalFileSystemURL = resolveBrowserFile;

    return localFilesBase();
  }

  resolveLocalFilesystemUrl(url: string): Promise<CoreFileEntry> {
    return this.call((success, failure) => window.resolveLocalFileSystemURL!(url, success, failure));
  }

  async resolveDirectoryUrl(url: string): Promise<CoreFolderEntry> {
    const entry = await this.resolveLocalFilesystemUrl(url);
    if (!entry.isDirectory) {
      throw fileError(CoreFileErrorCode.WRONG_ENTRY_TYPE, 'input is not a directory');
    }

    return entry as CoreFolderEntry;
  }

  async checkDir(path: string, dir: string): Promise<true> {
    await this.resolveDirectoryUrl(concatenatePaths(path, dir));

    return true;
  }

  async checkFile(path: string, file: string): Promise<true> {
    const entry = await this.resolveLocalFilesystemUrl(concatenatePaths(path, file));
    if (!entry.isFile) {
      throw fileError(CoreFileErrorCode.WRONG_ENTRY_TYPE, 'input is not a file');
    }

    return true;
  }

  async createDir(path: string, dirName: string, replace: boolean): Promise<CoreFolderEntry> {
    return this.getDirectory(await this.resolveDirectoryUrl(path), dirName, creation(replace));
  }

  async createFile(path: string, fileName: string, replace: boolean): Promise<CoreFileFileEntry> {
    return this.getFile(await this.resolveDirectoryUrl(path), fileName, creation(replace));
  }

  async copyDir(path: string, dirName: string, newPath: string, newDirName: string): Promise<CoreFileEntry> {
    const source = await this.getDirectory(await this.resolveDirectoryUrl(path), dirName);

    return this.copyMock(source, await this.resolveDirectoryUrl(newPath), newDirName);
  }

  async moveDir(path: string, dirName: string, newPath: string, newDirName: string): Promise<CoreFileEntry> {
    const source = await this.getDirectory(await this.resolveDirectoryUrl(path), dirName);

    return this.moveMock(source, await this.resolveDirectoryUrl(newPath), newDirName);
  }

  async copyFile(
    path: string,
    fileName: string,
    newPath: string,
    newFileName = fileName,
  ): Promise<CoreFileEntry> {
    const source = await this.getFile(await this.resolveDirectoryUrl(path), fileName);

    return this.copyMock(source, await this.resolveDirectoryUrl(newPath), newFileName);
  }

  async moveFile(
    path: string,
    fileName: string,
    newPath: string,
    newFileName = fileName,
  ): Promise<CoreFileEntry> {
    const source = await this.getFile(await this.resolveDirectoryUrl(path), fileName);

    return this.moveMock(source, await this.resolveDirectoryUrl(newPath), newFileName);
  }

  async removeFile(path: string, fileName: string): Promise<void> {
    const file = await this.getFile(await this.resolveDirectoryUrl(path), fileName);
    await this.call<void>((success, failure) => file.remove(success, failure));
  }

  async removeDir(path: string, dirName: string): Promise<void> {
    const folder = await this.getDirectory(await this.resolveDirectoryUrl(path), dirName);
    await this.call<void>((success, failure) => folder.removeRecursively(success, failure));
  }

  async listDir(path: string, dirName: string): Promise<CoreFileEntry[]> {
    const folder = await this.getDirectory(await this.resolveDirectoryUrl(path), dirName);

    return this.readEntriesMock(folder.createReader());
  }

  readAsText(path: string, file: string): Promise<string> {
    return this.readFileMock(path, file, 'readAsText');
  }

  readAsDataURL(path: string, file: string): Promise<string> {
    return this.readFileMock(path, file, 'readAsDataURL');
  }

  readAsBinaryString(path: string, file: string): Promise<string> {
    return this.readFileMock(path, file, 'readAsBinaryString');
  }

  readAsArrayBuffer(path: string, file: string): Promise<ArrayBuffer> {
    return this.readFileMock(path, file, 'readAsArrayBuffer');
  }

  async writeFile(
    path: string,
    fileName: string,
    data: CoreFileData,
    options: CoreFileWriteOptions = {},
  ): Promise<CoreFileFileEntry> {
    const file = await this.getFile(await this.resolveDirectoryUrl(path), fileName, {
      create: !options.append,
      exclusive: !options.replace,
    });
    await this.writeFileEntryMock(file, data, options);

    return file;
  }

  writeExistingFile(path: string, fileName: string, data: CoreFileData): Promise<CoreFileFileEntry> {
    return this.writeFile(path, fileName, data, { replace: true });
  }

  /** Kilobytes that the browser still allows the app to use. */
  async getFreeDiskSpace(): Promise<number> {
    const { quota = 0, usage = 0 } = await navigator.storage.estimate();

    return Math.max(quota - usage, 0) / 1024;
  }

  /** A folder inside another one. */
  getDirectory(folder: CoreFolderEntry, name: string, flags: CoreFileFlags = {}): Promise<CoreFolderEntry> {
    return this.call((success, failure) => folder.getDirectory(withSpaces(name), flags, success, failure));
  }

  getFile(folder: CoreFolderEntry, name: string, flags: CoreFileFlags = {}): Promise<CoreFileFileEntry> {
    return this.call((success, failure) => folder.getFile(name, flags, success, failure));
  }

  copyMock(entry: CoreFileEntry, folder: CoreFolderEntry, newName: string): Promise<CoreFileEntry> {
    return this.call((success, failure) => entry.copyTo(folder, withSpaces(newName), success, failure));
  }

  moveMock(entry: CoreFileEntry, folder: CoreFolderEntry, newName: string): Promise<CoreFileEntry> {
    return this.call((success, failure) => entry.moveTo(folder, withSpaces(newName), success, failure));
  }

  /** Readers return a long list in parts, and an empty part at the end. */
  async readEntriesMock(reader: CoreFolderReader): Promise<CoreFileEntry[]> {
    const entries: CoreFileEntry[] = [];
    for (;;) {
      const part = await this.call<CoreFileEntry[]>((success, failure) =>
        reader.readEntries(success, failure),
      );
      if (!part.length) {
        return entries;
      }
      entries.push(...part);
    }
  }

  async readFileMock(path: string, fileName: string, format: ReadMethod): Promise<any> {
    const entry = await this.getFile(await this.resolveDirectoryUrl(path), fileName);
    const file = await this.call<File>((success, failure) => entry.file(success, failure));

    return readBlob(file, format);
  }

  createWriterMock(file: CoreFileFileEntry): Promise<CoreFileWriter> {
    return this.call((success, failure) => file.createWriter(success, failure));
  }

  async writeFileEntryMock(
    file: CoreFileFileEntry,
    data: CoreFileData,
    { append, truncate }: CoreFileWriteOptions = {},
  ): Promise<void> {
    if (!append && !truncate) {
      return this.call<void>((success, failure) => file.replaceContent(data, success, failure));
    }
    const writer = await this.createWriterMock(file);
    if (append) {
      writer.seek(writer.length);
    }
    if (truncate) {
      await settleWrite(writer, () => writer.truncate(truncate));
    }
    await this.writeMock(writer, data);
  }

  writeMock(writer: CoreFileWriter, data: CoreFileData): Promise<void> {
    return typeof data === 'string'
      ? settleWrite(writer, () => writer.write(data))
      : this.writeFileInChunksMock(writer, new Blob([data]));
  }

  async writeFileInChunksMock(writer: CoreFileWriter, blob: Blob): Promise<void> {
    let written = 0;
    do {
      const block = blob.slice(written, written + BLOCK_SIZE);
      await settleWrite(writer, () => writer.write(block));
      written += block.size;
    } while (written < blob.size);
  }

  /** Converts the two callbacks of an entry's operation to a promise. */
  private call<T>(
    operation: (success: (value: T) => void, failure: (error: unknown) => void) => void,
  ): Promise<T> {
    return new Promise<T>(operation).catch((error: unknown) => {
      throw toFileError(error);
    });
  }
}

function creation(replace: boolean): CoreFileFlags {
  return { create: true, exclusive: !replace };
}

/** Names often come from addresses, where spaces are encoded. */
function withSpaces(name: string): string {
  return name.replaceAll('%20', ' ');
}

function settleWrite(writer: CoreFileWriter, write: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    writer.onwriteend = () => resolve();
    writer.onerror = event => reject(toFileError(event));
    write();
  });
}
