import { ucFirst } from '../text/plain';

/** The keys of texts that may describe a type, the most specific first. Keys can't contain a "+". */
export function descriptionKeys(mimetype: string, kind: string): string[] {
  return [mimetype, kind, 'default'].map(name => `assets.mimetypes.${name.replaceAll('+', '_')}`);
}

/**
 * The placeholders of the texts: each value as it is, in capitals (`$a.EXT`) and with a capital first letter (`$a.Ext`).
 */
export function descriptionValues(mimetype: string, extension = ''): Record<string, string> {
  const [mimetype1, mimetype2 = ''] = mimetype.split(/\/(.*)/s);

  return Object.fromEntries(
    Object.entries({ mimetype, ext: extension, mimetype1, mimetype2 }).flatMap(([name, value]) => [
      [name, value],
      [name.toUpperCase(), value.toUpperCase()],
      [ucFirst(name), ucFirst(value)],
    ]),
  );
}
