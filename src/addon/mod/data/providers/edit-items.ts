import type { CoreAttachedFile, CoreOfflineFilesObject } from '@core/fileuploader/providers/fileuploader';
import { getFileNames, hasSentFiles } from '@core/offlinework/classes/sent-files';
import { escapeHTML } from '@providers/utils/text/escape';
import { hasHTMLTags } from '@providers/utils/text/html';
import type { AddonModDataContent, AddonModDataSentValue } from '../site-functions';
import type { AddonModDataEditItem, AddonModDataOfflineContent } from './fields-delegate';

/** The subfields that contain files, or the format of a text. */
const NOT_WRITTEN: readonly string[] = ['file', 'itemid', 'content1'];

/** The lists of files of an entry, by the names of their parts. */
export type AddonModDataFileLists = Record<string, readonly CoreAttachedFile[]>;

/** Separates the lists of files from the items. An item without files gets the value 0. */
export function separateFiles(items: readonly AddonModDataEditItem[]): {
  items: AddonModDataEditItem[];
  lists: AddonModDataFileLists;
} {
  const lists: AddonModDataFileLists = {};
  const texts = items.map(({ files, subfield = '', ...item }) => {
    const named = { ...item, subfield };
    if (!files) {
      return named;
    }
    lists[getPartName(named)] = files;
    const offline = files.filter(file => 'toURL' in file).length;
    const summary: CoreOfflineFilesObject = {
      online: files.filter(file => !('toURL' in file)),
      offline,
    };

    return { ...named, value: files.length ? summary : 0, fileNames: getFileNames(files) };
  });

  return { items: texts, lists };
}

/** Returns the name of a part of an entry. It is also the name of the folder with its files. */
export function getPartName({ fieldid, subfield = '' }: AddonModDataEditItem): string {
  return `${fieldid}_${subfield}`;
}

/** Whether a value describes stored files, on the device or on the site. */
export function isFileList(value: unknown): value is CoreOfflineFilesObject {
  return !!value && typeof value === 'object' && 'offline' in value;
}

/** Whether a field on the site has the files that were sent for it. */
export function hasFilesOf(
  fieldId: number,
  items: readonly AddonModDataEditItem[],
  { files = [] }: Partial<AddonModDataContent> = {},
): boolean {
  const sent = items.find(({ fieldid, fileNames }) => fieldid === fieldId && fileNames)?.fileNames;
  // Ignore the small copies that sites add to pictures.
  const own = files.filter(({ filename }) => !files.some(file => filename === `thumb_${file.filename}`));

  return !sent || hasSentFiles(own, sent);
}

/** Returns what the user has typed into a field, as HTML. Leaves out files and formats. */
export function readWritten(fieldId: number, items: readonly AddonModDataEditItem[]): string {
  const parts = items.filter(
    ({ fieldid, subfield = '' }) => fieldid === fieldId && !NOT_WRITTEN.includes(subfield),
  );
  // The parts of a date read "2026-12-28".
  const separator = parts[0]?.subfield === 'year' ? '-' : ', ';

  return parts
    .flatMap(({ value }) => value ?? [])
    .map(value => (hasHTMLTags(String(value)) ? String(value) : escapeHTML(String(value))))
    .filter(text => text)
    .join(separator);
}

/** Converts the items for the site. @param drafts The draft areas with the files, by the names of their parts. */
export function toSentValues(
  items: readonly AddonModDataEditItem[],
  drafts: Readonly<Record<string, number | undefined>> = {},
): AddonModDataSentValue[] {
  return items
    .filter(({ isLeftOut }) => !isLeftOut)
    .map(({ fieldid, subfield = '', value }) => ({
      fieldid,
      subfield,
      value: JSON.stringify(
        isFileList(value) ? (drafts[getPartName({ fieldid, subfield })] ?? 0) : (value ?? ''),
      ),
    }));
}

/** Returns the parts of one field by their names, or undefined if the field wasn't in the form, because it is newer. */
export function getContentOf(
  fieldId: number,
  items: readonly AddonModDataEditItem[],
): AddonModDataOfflineContent | undefined {
  const parts = items.filter(({ fieldid }) => fieldid === fieldId);

  return parts.length
    ? Object.fromEntries(
        parts.flatMap(({ isLeftOut, subfield = '', value }) => (isLeftOut ? [] : [[subfield, value]])),
      )
    : undefined;
}
