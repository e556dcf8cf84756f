import { localFilesBase } from '@providers/file/local-url';
import { localPath } from '@providers/file/local-path';
import { concatenatePaths } from '@providers/utils/text/plain';
import { getFileObject } from '../classes/read-blob';
import type { CoreUnzipProgress, UnzipTarget } from '../classes/unzip';
import { workWithFolders } from '../classes/work-with-folders';
import type { CoreDeviceFile } from '../devices/file';
import type { CoreDeviceZip, CoreUnzipOptions } from '../devices/zip';

/** Extracts archives in a worker, to the browser's private file system. */
export class BrowserZip implements CoreDeviceZip {
  constructor(private readonly file: CoreDeviceFile) {}

  async unzip(
    source: string,
    destination: string,
    onProgress?: (progress: CoreUnzipProgress) => void,
    { unwanted, signal }: CoreUnzipOptions = {},
  ): Promise<void> {
    const archive = await getFileObject(await this.file.resolveLocalFilesystemUrl(source));
    const folder = localPath(
      (await this.file.resolveDirectoryUrl(destination)).toURL().slice(localFilesBase().length),
    );
    await workWithFolders({ kind: 'unzip', archive, folder, unwanted }, onProgress, signal);
  }
}

/** Extracts archives with the file service. */
export class ZipMock implements CoreDeviceZip {
  constructor(private readonly file: CoreDeviceFile) {}

  async unzip(
    source: string,
    destination: string,
    onProgress?: (progress: CoreUnzipProgress) => void,
    { unwanted, signal }: CoreUnzipOptions = {},
  ): Promise<void> {
    const { unzip } = await import('../classes/unzip');
    const { BlobWriter } = await import('@zip.js/zip.js/lib/zip-core-custom.js');
    const archive = await getFileObject(await this.file.resolveLocalFilesystemUrl(source));
    const target: UnzipTarget = {
      makeFolder: path => this.file.createDir(destination, path.join('/'), true),
      write: async (path, entry) => {
        const folder = concatenatePaths(destination, path.slice(0, -1).join('/'));
        await this.file.writeFile(folder, path.at(-1)!, await entry.getData(new BlobWriter()), {
          replace: true,
        });
      },
    };
    await unzip(archive, target, onProgress, unwanted, signal);
  }
}
