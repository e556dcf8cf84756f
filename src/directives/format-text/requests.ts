import type { CoreFilepoolAllowance } from '@providers/filepool/transfers';
import { extractUrlsFromCSS } from '@providers/utils/dom/html';
import { replaceByLink } from './frames';

/** Maximum number of different files that a text may load automatically. The others load on a tap. */
const MOST_FILES = 300;
/** Maximum number of frames in a text. */
const MOST_FRAMES = 30;
/** Maximum number of bytes that a text may download automatically. */
const MOST_BYTES = 100_000_000;

const LOADING = 'audio, image, img, input, source, track, video, [background], [style]';
const ADDRESSES = ['background', 'href', 'poster', 'src', 'srcset', 'xlink:href'];

export function createAllowance(): CoreFilepoolAllowance {
  return { files: MOST_FILES, bytes: MOST_BYTES };
}

/** Limits how many files a text loads automatically: each reader would request all of them. */
export function limitRequests(container: HTMLElement): void {
  const files = new Set<string>();
  const mayLoad = (addresses: string[]): boolean => {
    addresses.filter(address => !/^\s*data:/i.test(address)).forEach(address => files.add(address));

    return files.size <= MOST_FILES;
  };
  for (const element of container.querySelectorAll<HTMLElement | SVGElement>(LOADING)) {
    if (!mayLoad(extractUrlsFromCSS(element.style.cssText))) {
      element.removeAttribute('style');
    }
    if (!mayLoad(ADDRESSES.flatMap(name => element.getAttribute(name) ?? []))) {
      const address = element.getAttribute('src');
      if (address) {
        replaceByLink(element, address);
      } else {
        element.remove();
      }
    }
  }
  for (const sheet of container.querySelectorAll('style')) {
    if (!mayLoad(extractUrlsFromCSS(sheet.textContent ?? ''))) {
      sheet.remove();
    }
  }
  [...container.querySelectorAll('iframe')]
    .slice(MOST_FRAMES)
    .forEach(frame => replaceByLink(frame, frame.getAttribute('src') ?? ''));
}

/** Removes pictures whose size can't be checked before they are shown. */
export function dropUnmeasured(container: HTMLElement): void {
  for (const element of container.querySelectorAll('image, input, [background]')) {
    ['background', 'href', 'src', 'xlink:href'].forEach(name => element.removeAttribute(name));
  }
}
