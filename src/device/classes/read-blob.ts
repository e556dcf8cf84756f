import type { CoreFileEntry, CoreFileFileEntry } from '../devices/file';
import { fileError, toFileError } from './file-error';

export type ReadMethod = 'readAsText' | 'readAsDataURL' | 'readAsBinaryString' | 'readAsArrayBuffer';

export function readBlob(blob: Blob, method: ReadMethod): Promise<any> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onloadend = () => {
      if (reader.result !== null) {
        resolve(reader.result);
      } else {
        reject(reader.error ? toFileError(reader.error) : fileError(null, 'READER_ONLOADEND_ERR'));
      }
    };
    reader[method](blob);
  });
}

/** The contents of a file's entry. */
export function getFileObject(entry: CoreFileEntry): Promise<File> {
  return new Promise((resolve, reject) => (entry as CoreFileFileEntry).file(resolve, reject));
}
