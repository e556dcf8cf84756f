/** A file that a worker has opened for writing in place. */
export interface OpenFile {
  write(data: ArrayBuffer | Uint8Array, options: { at: number }): number;
}

/** Writes all of the data, and returns its size. On a full disk Firefox writes only a part, without an error. */
export function writeWhole(file: OpenFile, data: ArrayBuffer | Uint8Array, position: number): number {
  const written = file.write(data, { at: position });
  if (written < data.byteLength) {
    throw new DOMException('Only a part was written', 'QuotaExceededError');
  }

  return written;
}
