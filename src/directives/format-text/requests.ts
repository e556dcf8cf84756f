import type { CoreFilepoolAllowance } from '@providers/filepool/transfers';
import { extractUrlsFromCSS } from '@providers/utils/dom/html';
import { replaceByLink } from './frames';

/** How many different files a text may load by itself. The others load on a tap. */
const MOST_FILES = 300;
/** How many pages it may show in frames. */
const MOST_FRAMES = 30;
/** Bytes that it may leave on the device without having been asked for. */
const MOST_BYTES = 100_000_000;

const LOADING = 'audio, image, img, input, source, track, video, [background], [style]';
const ADDRESSES = ['background', 'href', 'poster', 'src', 'srcset', 'xlink:href'];

export function createAllowance(): CoreFilepoolAllowance {
  return { files: MOST_FILES, bytes: MOST_BYTES };
}

/** Leaves as much in a text as may load by itself: each reader would ask for all of it. */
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

/** Leaves only such pictures in a text as are measured before they are shown. */
export function dropUnmeasured(container: HTMLElement): void {
  for (const element of container.querySelectorAll('image, input, [background]')) {
    ['background', 'href', 'src', 'xlink:href'].forEach(name => element.removeAttribute(name));
  }
}
