import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** All files below a folder whose path matches, sorted, with "/" in every path. */
export async function findFiles(folder, pattern) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });

  return entries
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath ?? entry.path, entry.name).replaceAll('\\', '/'))
    .filter(path => pattern.test(path))
    .sort();
}
