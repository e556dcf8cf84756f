import { localFilesBase } from '@providers/file/local-url';
import type { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import type { CoreDesktopShell } from '../shells';
import { FileMock } from './file';

/** Local files on the disk of a desktop program. */
export class DesktopFileMock extends FileMock {
  constructor(
    private readonly shell: CoreDesktopShell,
    private readonly mimetypeUtils: CoreMimetypeUtilsProvider,
  ) {
    super();
  }

  override async load(): Promise<string> {
    const { openDesktopFiles } = await import('../classes/desktop-files');
    window.resolveLocalFileSystemURL = openDesktopFiles(this.shell, this.mimetypeUtils);

    return localFilesBase();
  }

  /** Kilobytes. */
  override async getFreeDiskSpace(): Promise<number> {
    return (await this.shell.disk.getFreeSpace(this.shell.filesFolder)) / 1024;
  }
}
