import type { CoreTextUtilsProvider } from '@providers/utils/text';
import type { CoreDeviceFile } from '../devices/file';
import type { CoreDeviceZip } from '../devices/zip';

export class ZipMock implements CoreDeviceZip {
  constructor(
    private readonly file: CoreDeviceFile,
    private readonly textUtils: CoreTextUtilsProvider,
  ) {}

  unzip(_source: string, _destination: string): Promise<void> {
    throw new Error('Not built yet');
  }
}
