import type { CoreAttachedFile } from '@core/fileuploader/providers/fileuploader';
import type { CoreWSFile } from '@providers/ws';

export function getFileNames(files: readonly CoreAttachedFile[]): string[] {
  return files.map(file => ('toURL' in file ? file.name : file.filename) ?? '');
}

/** Whether a list on the site contains exactly the uploaded files. Sites may remove characters from their names. */
export function hasSentFiles(files: readonly CoreWSFile[] = [], sentNames: readonly string[]): boolean {
  const clean = (name = ''): string => name.normalize().replace(/[^\p{L}\p{N}]/gu, '');
  const names = files.map(({ filename }) => clean(filename));

  return names.length === sentNames.length && sentNames.every(name => names.includes(clean(name)));
}
