/** What the worker is asked to do: to write data at a position or, without data, to cut the file there. */
export interface FileWrite {
  id: number;
  handle: FileSystemFileHandle;
  /** Bytes. */
  position: number;
  data?: string | Blob | ArrayBuffer;
}

export interface FileWriteAnswer {
  id: number;
  /** Bytes. */
  written?: number;
  error?: unknown;
}
