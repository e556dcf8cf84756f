/**
 * The path of a file that a site names, inside a folder. The site's names may hold anything; none leads out of the
 * folder.
 */
export function pathInFolder(folder: string, filepath = '/', filename = ''): string {
  const parts = `${filepath}/${filename}`.split(/[/\\]/).filter(part => part && part !== '.');
  if (!filename || parts.includes('..')) {
    throw new Error(`The file "${filepath}${filename}" does not belong into its folder`);
  }

  return [folder, ...parts].join('/');
}
