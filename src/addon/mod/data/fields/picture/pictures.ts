import type { CoreWSFile } from '@providers/ws';
import type { AddonModDataContent } from '../../site-functions';

/** The picture of an entry. Its small copy is another file, with a name made from that of the picture. */
export function findPicture({ content, files }: Partial<AddonModDataContent> = {}): CoreWSFile | undefined {
  return files?.find(({ filename }) => filename === content);
}

/** The small copy, or else the picture itself. */
export function findThumbnail(value?: AddonModDataContent): CoreWSFile | undefined {
  return findPicture({ ...value, content: `thumb_${value?.content}` }) ?? findPicture(value);
}
