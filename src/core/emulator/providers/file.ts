import type { CoreDeviceFile } from '../devices/file';

export const FileMock = class {} as unknown as new (...args: any[]) => CoreDeviceFile;
