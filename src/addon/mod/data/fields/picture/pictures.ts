import type { CoreWSFile } from '@providers/ws';
import type { AddonModDataContent } from '../../site-functions';

/** Finds the picture among the files of an entry, which also contain a small copy. */
export function findPicture({ content, files }: Partial<AddonModDataContent> = {}): CoreWSFile | undefined {
  return files?.find(({ filename }) => filename === content);
}

/** Returns the small copy, or the picture if there is none. */
export function findThumbnail(value?: AddonModDataContent): CoreWSFile | undefined {
  return findPicture({ ...value, content: `thumb_${value?.content}` }) ?? findPicture(value);
}
