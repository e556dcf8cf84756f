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
  /** Name of the form field that holds the file; "file" when absent. */
  fileKey?: string;
  fileName?: string;
  mimeType?: string;
  /** "POST" when absent. */
  httpMethod?: string;
  /** The form's other fields. */
  params?: Record<string, any>;
  headers?: Record<string, string>;
  /** Phones only: whether the file is sent in pieces, without its length being told first. */
  chunkedMode?: boolean;
}

export interface CoreUploadResult {
  bytesSent: number;
  responseCode: number;
  /** The answer as text. */
  response: string;
}

/** One transfer at a time between a local file and a web address. */
export interface CoreFileTransferObject {
  /** Takes the place of the listener before. */
  onProgress(listener: (event: CoreTransferProgress) => void): void;
  /**
   * Gives the entry of the written file. What stood at the target before is only replaced by a complete download.
   *
   * @param target Address of the local file; its folder has to exist.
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

/** Downloads into local files and uploads of them. */
@Injectable({
  providedIn: 'root',
  useFactory: () =>
    phoneBridge()?.fileTransfer ?? new FileTransferMock(inject(CoreFileProvider), inject(NgZone)),
})
export abstract class CoreDeviceFileTransfer {
  abstract create(): CoreFileTransferObject;
}
