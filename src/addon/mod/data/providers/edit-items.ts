import type { CoreAttachedFile, CoreOfflineFilesObject } from '@core/fileuploader/providers/fileuploader';
import { getFileNames, hasSentFiles } from '@core/offlinework/classes/sent-files';
import { escapeHTML } from '@providers/utils/text/escape';
import { hasHTMLTags } from '@providers/utils/text/html';
import type { AddonModDataContent, AddonModDataSentValue } from '../site-functions';
import type { AddonModDataEditItem, AddonModDataOfflineContent } from './fields-delegate';

/** The parts of fields that hold files, or the format of a text. */
const NOT_WRITTEN: readonly string[] = ['file', 'itemid', 'content1'];

/** The lists of files of an entry, each by the name of its part. */
export type AddonModDataFileLists = Record<string, readonly CoreAttachedFile[]>;

/** Takes the files out of the parts, and leaves what there is to say of them: 0 for none. */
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

/** Names a part of an entry, and the folder of its files. */
export function getPartName({ fieldid, subfield = '' }: AddonModDataEditItem): string {
  return `${fieldid}_${subfield}`;
}

/** Whether a value tells of files that are stored on the device, or of those that stay on the site. */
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
  // Sites put a small picture beside each.
  const own = files.filter(({ filename }) => !files.some(file => filename === `thumb_${file.filename}`));

  return !sent || hasSentFiles(own, sent);
}

/** What somebody has written into a field, as HTML. Its numbers count too, but not those that stand for files and formats. */
export function readWritten(fieldId: number, items: readonly AddonModDataEditItem[]): string {
  return items
    .filter(({ fieldid, subfield = '' }) => fieldid === fieldId && !NOT_WRITTEN.includes(subfield))
    .flatMap(({ value }) => value ?? [])
    .map(value => (hasHTMLTags(String(value)) ? String(value) : escapeHTML(String(value))))
    .filter(text => text)
    .join(', ');
}

/** What the site gets. @param drafts The draft areas with the files, by the names of their parts. */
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

/** The parts of one field by their names. Nothing for a field that wasn't in the form: it may be newer. */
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
