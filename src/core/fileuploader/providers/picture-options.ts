import type { CoreCameraOptions } from '@device/devices/camera';

const FILE_ADDRESS = 1;
const [FROM_ALBUM, NEW_PICTURE] = [0, 1];
const [JPEG, PNG] = [0, 1];
const [PICTURES, VIDEOS, ALL] = [0, 1, 2];

/** The camera's options for a picture of an accepted type. */
export function pictureOptions(isFromAlbum: boolean, mimetypes?: string[]): CoreCameraOptions {
  const options: CoreCameraOptions = {
    quality: 80,
    destinationType: FILE_ADDRESS,
    correctOrientation: true,
    sourceType: isFromAlbum ? FROM_ALBUM : NEW_PICTURE,
  };

  return isFromAlbum
    ? { ...options, mediaType: kindOfMedia(mimetypes) }
    : { ...options, encodingType: mimetypes && !mimetypes.includes('image/jpeg') ? PNG : JPEG };
}

function kindOfMedia(mimetypes?: string[]): number {
  const includes = (kind: string): boolean => !mimetypes || mimetypes.some(type => type.startsWith(kind));
  const pictures = includes('image/');

  return pictures && includes('video/') ? ALL : pictures ? PICTURES : VIDEOS;
}
