/** The picture of users without one. */
export const DEFAULT_PICTURE = 'assets/img/user-avatar.png';

/** For an image that couldn't be loaded. */
export function showDefaultPicture({ target }: Event, picture = DEFAULT_PICTURE): void {
  const image = target as HTMLImageElement;
  if (!image.src.endsWith(picture)) {
    image.src = picture;
  }
}
