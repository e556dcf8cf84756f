import type { CoreDeviceFileTransfer } from '../devices/file-transfer';

export const FileTransferMock = class {} as unknown as new (...args: any[]) => CoreDeviceFileTransfer;
