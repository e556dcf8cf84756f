/**
 * Finds a file that a description embeds, as `replacePluginfileUrls` wants it. The site doesn't list them.
 *
 * @param written The text with the site's sign for the folder of its files.
 * @param shown The same text, or an earlier one, with addresses.
 */
export function findEmbeddedFile(
  written: string | null | undefined,
  shown: string | null | undefined,
): { url: string }[] {
  const name = /@@PLUGINFILE@@\/([^"'\s/?]+)/.exec(written ?? '')?.[1];
  const addresses = (shown ?? '').match(/https?:[^"'\s?]+/g) ?? [];

  return addresses.filter(url => name && url.endsWith(`/${name}`)).map(url => ({ url }));
}
