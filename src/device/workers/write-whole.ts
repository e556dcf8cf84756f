/** What workers get of a file that they have opened to write into it in place. */
export interface OpenFile {
  write(data: ArrayBuffer | Uint8Array, options: { at: number }): number;
}

/** Writes all of the data, and gives its size. On a full disk Firefox leaves some out, and says nothing. */
export function writeWhole(file: OpenFile, data: ArrayBuffer | Uint8Array, position: number): number {
  const written = file.write(data, { at: position });
  if (written < data.byteLength) {
    throw new DOMException('Only a part was written', 'QuotaExceededError');
  }

  return written;
}
