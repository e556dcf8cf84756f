/**
 * Finds a file embedded in a description, for `replacePluginfileUrls`. The site returns no list of them.
 *
 * @param written The text with the site's placeholder for the folder of its files.
 * @param shown The same text, or an earlier version, with complete addresses.
 */
export function findEmbeddedFile(
  written: string | null | undefined,
  shown: string | null | undefined,
): { url: string }[] {
  const name = /@@PLUGINFILE@@\/([^"'\s/?]+)/.exec(written ?? '')?.[1];
  const addresses = (shown ?? '').match(/https?:[^"'\s?]+/g) ?? [];

  return addresses.filter(url => name && url.endsWith(`/${name}`)).map(url => ({ url }));
}
