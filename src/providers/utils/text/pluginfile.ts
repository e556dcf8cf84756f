/** Stands in a site's texts for the address of the folder of their embedded files. */
const PLACEHOLDER = '@@PLUGINFILE@@';

interface EmbeddedFile {
  url?: string;
  fileurl?: string;
}

/** The address of the folder that holds a text's embedded files. */
export function getTextPluginfileUrl(files: EmbeddedFile[] | undefined): string | undefined {
  const url = files?.[0]?.url || files?.[0]?.fileurl;

  return url && url.slice(0, Math.max(url.lastIndexOf('/'), url.lastIndexOf('%2F'), 0));
}

/**
 * One of the embedded files of a text, for records that come without a list of them.
 *
 * @param shown The same text with the addresses that it has for a reader.
 */
export function findEmbeddedFile(written: string, shown: string): EmbeddedFile[] {
  const name = /@@PLUGINFILE@@(\/[^"'?/\s]+)/.exec(written)?.[1];
  const fileurl = shown.match(/[^"'\s]+/g)?.find(address => name && address.split('?')[0].endsWith(name));

  return fileurl ? [{ fileurl }] : [];
}

export function replacePluginfileUrls(text: string, files: EmbeddedFile[] | undefined): string {
  return swap(text, PLACEHOLDER, getTextPluginfileUrl(files));
}

export function restorePluginfileUrls(text: string, files: EmbeddedFile[] | undefined): string {
  return swap(text, getTextPluginfileUrl(files), PLACEHOLDER);
}

function swap(text: string, from: string | undefined, to: string | undefined): string {
  return text && typeof text === 'string' && from && to ? text.replaceAll(from, () => to) : text;
}
