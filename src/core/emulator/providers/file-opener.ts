import type { CoreAppProvider } from '@providers/app';
import type { CoreDeviceFileOpener } from '../devices/file-opener';

export class FileOpenerMock implements CoreDeviceFileOpener {
  constructor(private readonly app: CoreAppProvider) {}

  open(_path: string, _mimetype?: string): Promise<void> {
    throw new Error('Not built yet');
  }
}
