import { inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { CoreFileErrorCode, fileError } from '@device/classes/file-error';
import { getFileObject } from '@device/classes/read-blob';
import {
  CoreDeviceFile,
  CoreFileEntry,
  CoreFileFileEntry,
  CoreFileMetadata,
  CoreFolderEntry,
} from '@device/devices/file';
import { CoreAppProvider } from '../app';
import { CoreLoggerProvider } from '../logger';
import { decodeURIComponentSafely } from '../utils/text/escape';
import { concatenatePaths } from '../utils/text/plain';
import { CoreFilePathParts, splitPath } from './paths';

/** The first half of the file service: the base folder, and operations that don't read or write contents. */
export abstract class CoreFileFolders {
  /** Contains one folder for each site. */
  static readonly SITESFOLDER = 'sites';
  /** Emptied at every start. */
  static readonly TMPFOLDER = 'tmp';

  protected readonly device = inject(CoreDeviceFile);
  protected readonly logger = inject(CoreLoggerProvider).getInstance('CoreFileProvider');
  private readonly platform = inject(Platform);
  private readonly app = inject(CoreAppProvider);

  protected basePath = '';
  protected isHTMLAPI = false;
  private initialized = false;
  private tmpFolderCleared?: Promise<void>;

  /** Resolves when the base folder is known. */
  async init(): Promise<void> {
    if (this.initialized) {
      return;
    }
    await this.platform.ready();
    const folder = this.app.isAndroid()
      ? this.device.externalFilesFolder
      : this.app.isIOS() && this.device.documentsFolder;
    this.basePath = folder || this.basePath;
    if (!this.isAvailable() || !this.basePath) {
      this.logger.error('Error getting device OS.');
      throw undefined;
    }
    this.initialized = true;
    this.logger.debug('FS initialized: ' + this.basePath);
  }

  /** Whether there is a file system. */
  isAvailable(): boolean {
    return !!window.resolveLocalFileSystemURL;
  }

  /** Sets the base folder. Without a phone, call it before any other method. */
  setHTMLBasePath(path: string): void {
    this.isHTMLAPI = true;
    this.basePath = path;
  }

  /** Whether the base folder was set with `setHTMLBasePath`, as it is without a phone. */
  usesHTMLAPI(): boolean {
    return this.isHTMLAPI;
  }

  /** The base folder with a "/" at its end. */
  async getBasePath(): Promise<string> {
    await this.init();

    return this.getBasePathInstant();
  }

  /** The base folder with a "/" at its end. Empty until it is known. */
  getBasePathInstant(): string {
    return this.basePath && this.basePath.replace(/\/?$/, '/');
  }

  /** The base folder in the form for downloads. */
  async getBasePathToDownload(): Promise<string> {
    await this.init();

    return this.app.isIOS()
      ? this.getInternalURL(await this.device.resolveDirectoryUrl(this.basePath))
      : this.basePath;
  }

  getSiteFolder(siteId: string): string {
    return `${CoreFileFolders.SITESFOLDER}/${siteId}`;
  }

  /** The address of the folder of the app's own pages. */
  getWWWPath(): string {
    return location.href.split('index.html')[0];
  }

  async getFile(path: string): Promise<CoreFileFileEntry> {
    await this.init();
    this.logger.debug('Get file: ' + path);

    return (await this.device.resolveLocalFilesystemUrl(this.addBasePathIfNeeded(path))) as CoreFileFileEntry;
  }

  async getDir(path: string): Promise<CoreFolderEntry> {
    await this.init();
    this.logger.debug('Get directory: ' + path);

    return this.device.resolveDirectoryUrl(this.addBasePathIfNeeded(path));
  }

  /** Returns a file outside of the base folder. */
  async getExternalFile(path: string): Promise<CoreFileFileEntry> {
    return (await this.device.resolveLocalFilesystemUrl(path)) as CoreFileFileEntry;
  }

  getInternalURL(entry: CoreFileEntry): string {
    return entry.toInternalURL ? entry.toInternalURL() : entry.toURL();
  }

  addBasePathIfNeeded(path: string): string {
    return path.includes(this.basePath) ? path : concatenatePaths(this.basePath, path);
  }

  /** Returns `undefined` for a path outside of the base folder. */
  removeBasePath(path: string): string | undefined {
    return path.includes(this.basePath) ? path.replace(this.basePath, () => '') : undefined;
  }

  isFileInAppFolder(path: string): boolean {
    return !!this.basePath && path.startsWith(this.getBasePathInstant());
  }

  removeStartingSlash(path: string): string {
    return path.replace(/^\//, '');
  }

  getFileAndDirectoryFromPath(path: string): CoreFilePathParts {
    return splitPath(path);
  }

  normalizeFileName(fileName: string): string {
    return decodeURIComponentSafely(fileName);
  }

  /** Creates a folder and those above it, or returns the existing one. */
  async createDir(path: string, failIfExists?: boolean): Promise<CoreFolderEntry> {
    return (await this.create(true, path, failIfExists)) as CoreFolderEntry;
  }

  /** Creates an empty file and the folders above it, or returns the existing one. */
  async createFile(path: string, failIfExists?: boolean): Promise<CoreFileFileEntry> {
    return (await this.create(false, path, failIfExists)) as CoreFileFileEntry;
  }

  async getDirectoryContents(path: string): Promise<CoreFileEntry[]> {
    await this.init();
    this.logger.debug('Get contents of dir: ' + path);

    return this.device.listDir(this.basePath, this.relativePath(path));
  }

  /** In bytes; for a folder, the sum of all files in it. */
  async getSize(entry: CoreFileEntry): Promise<number> {
    if (entry.isFile) {
      return (await this.getFileObjectFromFileEntry(entry)).size;
    }
    const sizes = (await this.device.listDir(entry.toURL(), '')).map(child => this.getSize(child));

    return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  }

  /** The sum of all files in a folder, in bytes. */
  async getDirectorySize(path: string): Promise<number> {
    return this.getSize(await this.getDir(path));
  }

  async getFileSize(path: string): Promise<number> {
    this.logger.debug('Get size of file: ' + path);

    return this.getSize(await this.getFile(this.relativePath(path)));
  }

  async getMetadata(entry: CoreFileEntry | undefined): Promise<CoreFileMetadata> {
    if (!entry?.getMetadata) {
      throw undefined;
    }

    return new Promise((resolve, reject) => entry.getMetadata(resolve, reject));
  }

  async getMetadataFromPath(path: string, isDir?: boolean): Promise<CoreFileMetadata> {
    return this.getMetadata(await (isDir ? this.getDir(path) : this.getFile(path)));
  }

  getFileObjectFromFileEntry(entry: CoreFileEntry): Promise<File> {
    return getFileObject(entry);
  }

  /** An estimate, in bytes. */
  async calculateFreeSpace(): Promise<number> {
    const space = await this.device.getFreeDiskSpace();

    return this.app.isIOS() && !this.isHTMLAPI ? space : space * 1024;
  }

  /** Deletes a folder with everything in it. Rejects with code 1 if it doesn't exist. */
  async removeDir(path: string): Promise<void> {
    await this.init();
    this.logger.debug('Remove directory: ' + path);
    await this.device.removeDir(this.basePath, this.relativePath(path));
  }

  async removeFile(path: string): Promise<void> {
    await this.init();
    this.logger.debug('Remove file: ' + path);
    await this.device.removeFile(this.basePath, this.relativePath(path));
  }

  removeFileByFileEntry(entry: CoreFileEntry): Promise<void> {
    return new Promise((resolve, reject) => entry.remove(resolve, reject));
  }

  /** Deletes a file outside of the base folder. */
  async removeExternalFile(path: string): Promise<void> {
    const { directory, name } = splitPath(path);
    await this.device.removeFile(directory, name);
  }

  /** Never rejects. Writing to the folder waits until it is empty. */
  async clearTmpFolder(): Promise<void> {
    this.tmpFolderCleared = this.removeDir(CoreFileFolders.TMPFOLDER).catch(() => undefined);
    await this.tmpFolderCleared;
  }

  /** Deletes the entries of a folder that aren't in the list. Never rejects. */
  async removeUnusedFiles(dirPath: string, filesInUse: { fullPath?: string }[]): Promise<void> {
    const inUse = new Set(filesInUse.map(file => file.fullPath));
    const contents = await this.getDirectoryContents(dirPath).catch(() => []);
    await Promise.allSettled(
      contents.filter(entry => !inUse.has(entry.fullPath)).map(entry => this.removeFileByFileEntry(entry)),
    );
  }

  /**
   * Creates one level after the other, because devices can't create several. Whether an entry exists only matters for the
   * last one.
   */
  private async create(
    isDirectory: boolean,
    path: string,
    failIfExists = false,
    base?: string,
  ): Promise<CoreFileEntry> {
    await this.init();
    base ??= this.basePath;
    const [name, ...rest] = this.relativePath(path).split('/');
    if (name === CoreFileFolders.TMPFOLDER) {
      await this.tmpFolderCleared;
    }
    if (!rest.length) {
      this.logger.debug(`Create ${isDirectory ? 'dir' : 'file'} ${name} in ${base}`);

      return isDirectory
        ? this.device.createDir(base, name, !failIfExists)
        : this.device.createFile(base, name, !failIfExists);
    }
    this.logger.debug(`Create dir ${name} in ${base}`);
    const folder = await this.device.createDir(base, name, true).catch((error: unknown) => {
      this.logger.error(`Error creating directory ${name} in ${base}`);
      throw error;
    });

    return this.create(isDirectory, rest.join('/'), failIfExists, folder.toURL());
  }

  /** Removes the base folder from a path. Throws for paths that lead out of it. */
  protected relativePath(path: string): string {
    const relative = this.removeStartingSlash(path.replace(this.basePath, () => ''));
    if (relative.split('/').includes('..')) {
      throw fileError(CoreFileErrorCode.SECURITY_ERR);
    }

    return relative;
  }
}
