/** Cleans an extension from the end of a name or an address, as it is written in the table of types. */
export function cleanExtension<T extends string | undefined>(extension: T): T;
export function cleanExtension(extension: string | undefined): string | undefined {
  return (
    extension
      ?.replace(/[?#].*$/s, '')
      // Names of stored files may end in a hash.
      .replace(/_.{32}$/, '')
      .replace(/^\./, '')
  );
}

/** The part after the last "." of a file name, in lower case. */
export function extensionOfName(filename: string | null | undefined): string | undefined {
  const [, extension] = /\.([^.]*)$/.exec(filename ?? '') ?? [];

  return cleanExtension(extension?.toLowerCase());
}

/** The part after the last "." of an address, if it can be an extension. The tokens of some sites contain points too. */
export function extensionOfUrl(url: string | undefined): string | undefined {
  const end = url
    ?.replace(/\btoken=[^&#]*/, '')
    .split('.')
    .slice(1)
    .pop()
    ?.toLowerCase()
    .split('?')[0];

  return end && /^[a-z0-9]+$/.test(end) ? end : undefined;
}

/** A MIME type without parameters such as the character set. */
export function withoutParameters(mimetype: string | undefined): string {
  return (mimetype ?? '').split(';')[0];
}
