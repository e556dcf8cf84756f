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

/**
 * The address of something inside a folder.
 *
 * @param address As others wrote it, relative to the folder. None leads out of the folder, or to the folder itself.
 */
export function addressInFolder(folderUrl: string, address: string): string {
  const folder = new URL(folderUrl.endsWith('/') ? folderUrl : `${folderUrl}/`).href;
  const { href } = new URL(address.replace(/^[/\\]+/, ''), folder);
  if (!href.startsWith(folder) || /^([?#]|$)/.test(href.slice(folder.length))) {
    throw new Error(`The address "${address}" does not belong into its folder`);
  }

  return href;
}
