import type { FileEntry } from '@zip.js/zip.js';
import { concatenatePaths } from '@providers/utils/text/plain';
import type { CoreDeviceFile, CoreFileFileEntry } from '../devices/file';
import type { CoreDeviceZip } from '../devices/zip';

/** How many files of an archive are extracted at a time. */
const PARALLEL = 8;

/** Extracts archives through the file service. One file at a time is unpacked in memory, never the whole archive. */
export class ZipMock implements CoreDeviceZip {
  constructor(private readonly file: CoreDeviceFile) {}

  async unzip(
    source: string,
    destination: string,
    onProgress?: (event: { loaded: number; total: number }) => void,
  ): Promise<void> {
    const { BlobReader, BlobWriter, ZipReader, configure } = await import('@zip.js/zip.js');
    // The browser's own decompression runs beside this thread anyway.
    configure({ useWebWorkers: false });
    const archive = (await this.file.resolveLocalFilesystemUrl(source)) as CoreFileFileEntry;
    const blob = await new Promise<File>((resolve, reject) => archive.file(resolve, reject));

    // All names are checked before anything is written: none may lead out of the destination.
    const entries = await new ZipReader(new BlobReader(blob)).getEntries({ filenameValidation: 'balanced' });
    const files = entries.filter((entry): entry is FileEntry => !entry.directory);
    const folders = new Set(entries.map(({ filename }) => filename.slice(0, filename.lastIndexOf('/') + 1)));
    for (const folder of folders) {
      await this.file.createDir(destination, folder, true);
    }

    const total = files.reduce((sum, entry) => sum + entry.compressedSize, 0);
    let loaded = 0;
    await inParallel(files, async entry => {
      const slash = entry.filename.lastIndexOf('/') + 1;
      const folder = concatenatePaths(destination, entry.filename.slice(0, slash));
      const content = await entry.getData(new BlobWriter());
      await this.file.writeFile(folder, entry.filename.slice(slash), content, { replace: true });
      loaded += entry.compressedSize;
      onProgress?.({ loaded, total });
    });
  }
}

/** Works through a list, and starts nothing more after a failure. */
async function inParallel<T>(items: T[], work: (item: T) => Promise<void>): Promise<void> {
  const remaining = [...items];
  const worker = async () => {
    for (let item = remaining.shift(); item; item = remaining.shift()) {
      try {
        await work(item);
      } catch (error) {
        remaining.length = 0;
        throw error;
      }
    }
  };
  await Promise.all(Array.from({ length: PARALLEL }, worker));
}
