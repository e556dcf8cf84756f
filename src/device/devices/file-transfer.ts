import { Injectable, NgZone, inject } from '@angular/core';
import { CoreFileProvider } from '@providers/file';
import { FileTransferMock } from '../providers/file-transfer';
import { phoneBridge } from '../shells';
import { CoreFileEntry } from './file';

export interface CoreTransferProgress {
  /** Whether `total` is known. */
  lengthComputable: boolean;
  /** Bytes. */
  loaded: number;
  total: number;
}

export interface CoreUploadOptions {
  /** Name of the form field that contains the file. Default: "file". */
  fileKey?: string;
  fileName?: string;
  mimeType?: string;
  /** Default: "POST". */
  httpMethod?: string;
  /** The form's other fields. */
  params?: Record<string, any>;
  headers?: Record<string, string>;
  /** Phones only: whether the file is sent in chunks, without its length in a header. */
  chunkedMode?: boolean;
}

export interface CoreUploadResult {
  bytesSent: number;
  responseCode: number;
  /** The answer as text. */
  response: string;
}

/** A transfer between a local file and a web address, one at a time. */
export interface CoreFileTransferObject {
  /** Replaces the previous listener. */
  onProgress(listener: (event: CoreTransferProgress) => void): void;
  /**
   * Returns the entry of the written file. An existing file is only replaced by a complete download.
   *
   * @param target Address of the local file; its folder must exist.
   */
  download(
    source: string,
    target: string,
    trustAllHosts?: boolean,
    options?: { headers?: Record<string, string> },
  ): Promise<CoreFileEntry>;
  /** @param fileUrl Address of the local file. */
  upload(
    fileUrl: string,
    url: string,
    options?: CoreUploadOptions,
    trustAllHosts?: boolean,
  ): Promise<CoreUploadResult>;
  abort(): void;
}

/** Downloads to local files, and uploads local files. */
@Injectable({
  providedIn: 'root',
  useFactory: () =>
    phoneBridge()?.fileTransfer ?? new FileTransferMock(inject(CoreFileProvider), inject(NgZone)),
})
export abstract class CoreDeviceFileTransfer {
  abstract create(): CoreFileTransferObject;
}
