import type { FileEntry } from '@zip.js/zip.js';
import { splitPath } from '@providers/file/paths';
import { concatenatePaths } from '@providers/utils/text/plain';
import { inParallel } from '../classes/in-parallel';
import { getFileObject } from '../classes/read-blob';
import type { CoreDeviceFile } from '../devices/file';
import type { CoreDeviceZip } from '../devices/zip';

/** Extracts archives through the file service. Only a few files are unpacked at a time, never the whole archive. */
export class ZipMock implements CoreDeviceZip {
  constructor(private readonly file: CoreDeviceFile) {}

  async unzip(
    source: string,
    destination: string,
    onProgress?: (event: { loaded: number; total: number }) => void,
  ): Promise<void> {
    const { BlobReader, BlobWriter, ZipReader, configure } =
      await import('@zip.js/zip.js/lib/zip-core-custom.js');
    // The browser's own decompression runs beside this thread anyway.
    configure({ useWebWorkers: false });
    const archive = await getFileObject(await this.file.resolveLocalFilesystemUrl(source));

    // All names are checked before anything is written: none may lead out of the destination.
    const entries = await new ZipReader(new BlobReader(archive)).getEntries({
      filenameValidation: 'balanced',
    });
    const files = entries.filter((entry): entry is FileEntry => !entry.directory);
    const folders = new Set(entries.map(({ filename }) => splitPath(filename).directory));
    for (const folder of folders) {
      await this.file.createDir(destination, folder, true);
    }

    const total = files.reduce((sum, entry) => sum + entry.compressedSize, 0);
    let loaded = 0;
    await inParallel(files, async entry => {
      const { directory, name } = splitPath(entry.filename);
      const content = await entry.getData(new BlobWriter());
      await this.file.writeFile(concatenatePaths(destination, directory), name, content, { replace: true });
      loaded += entry.compressedSize;
      onProgress?.({ loaded, total });
    });
  }
}
