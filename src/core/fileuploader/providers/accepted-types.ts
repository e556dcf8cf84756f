import type { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';

/** The file types that a site accepts. */
export interface CoreFileUploaderAcceptedTypes {
  /** Empty if every type is accepted. */
  mimetypes: string[];
  /** For the user: the name of a group, if there is one, and the extensions. */
  info: { name?: string; extlist: string }[];
}

/** A site's list may contain extensions, MIME types and names of groups, separated by commas, semicolons or spaces. */
export function describeAcceptedTypes(
  acceptedTypes: string,
  mimetypeUtils: CoreMimetypeUtilsProvider,
): CoreFileUploaderAcceptedTypes {
  const types = acceptedTypes.split(/[\s;,]+/).filter(type => type);
  if (types.some(type => type === '*' || type === '.*')) {
    return { mimetypes: [], info: [] };
  }

  const entries = types.map(type => describe(type.toLowerCase(), mimetypeUtils));

  return {
    mimetypes: [...new Set(entries.flatMap(({ mimetypes }) => mimetypes))],
    info: entries.map(({ name, extensions }) => ({
      name,
      extlist: extensions.map(ext => `.${ext}`).join(' '),
    })),
  };
}

function describe(
  type: string,
  mimetypeUtils: CoreMimetypeUtilsProvider,
): { mimetypes: string[]; name?: string; extensions: string[] } {
  if (type.includes('/')) {
    return {
      mimetypes: [type],
      name: mimetypeUtils.getMimetypeDescription(type, true),
      extensions: mimetypeUtils.getExtensions(type),
    };
  }
  const group = type.startsWith('.') ? undefined : mimetypeUtils.getGroupMimeInfo(type);
  if (group?.mimetypes.length) {
    return { ...group, name: mimetypeUtils.getTranslatedGroupName(type) };
  }

  const extension = type.replace(/^\./, '');
  const mimetype = mimetypeUtils.getMimeType(extension);

  return { mimetypes: mimetype ? [mimetype] : [], extensions: [extension] };
}
