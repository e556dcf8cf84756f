import { isLocalFileUrl, isPackageUrl } from '../../file/local-url';
import { isHttpURL } from '../url/kinds';
import { isVideoSite } from '../url/video';

/** The elements that show another document. */
export const FRAME_TAGS = ['iframe', 'frame', 'object', 'embed'];

export type CoreFrameElement = HTMLElement & {
  src?: string;
  /** The source of an `object`. */
  data?: string;
  contentWindow?: Window | null;
  contentDocument?: Document | null;
  getSVGDocument?(): Document | null;
};

export interface FrameContent {
  window?: Window;
  document?: Document;
}

export function getFrameSource(frame: CoreFrameElement): string {
  return frame.src || frame.data || '';
}

export function loadInFrame(frame: CoreFrameElement, url: string): void {
  frame.setAttribute(frame.localName === 'object' ? 'data' : 'src', url);
}

/** Whether an address needs a connection. */
export function isOnlineUrl(url: string): boolean {
  return isHttpURL(url) && !isLocalFileUrl(url);
}

/** What a page may do in a frame: anything but take the place of the app. */
const RIGHTS = [
  'allow-downloads',
  'allow-forms',
  'allow-modals',
  'allow-orientation-lock',
  'allow-pointer-lock',
  'allow-popups',
  'allow-popups-to-escape-sandbox',
  'allow-presentation',
  'allow-same-origin',
  'allow-scripts',
  'allow-storage-access-by-user-activation',
];

/** Browsers show these in free frames only. Under most other names, a file could be a page. */
const PAPER = /\.pdf$/i;

/** Sets what the page of a frame may do. It has to be called before the frame gets the address. */
export function restrictFrame(frame: HTMLIFrameElement, url: string): void {
  // A server could send the frame on to a package, which would run as if the app had opened it. Films want to know where they play.
  frame.referrerPolicy = isLocalFileUrl(url) || isVideoSite(url) ? '' : 'no-referrer';
  if (!isLocalFileUrl(url)) {
    // Safari complains of those that it doesn't know.
    frame.setAttribute('sandbox', RIGHTS.filter(right => frame.sandbox.supports(right)).join(' '));
  } else if (!isPackageUrl(url) && !PAPER.test(url.split(/[?#]/)[0])) {
    frame.setAttribute('sandbox', '');
  } else {
    frame.removeAttribute('sandbox');
  }
}

/** What can be reached of a frame's content: nothing but the window when it comes from another origin. */
export function getContentWindowAndDocument(frame: CoreFrameElement): FrameContent {
  const window = frame.contentWindow ?? undefined;
  const document =
    attempt(() => frame.contentDocument ?? window?.document) ?? attempt(() => frame.getSVGDocument?.());

  return { window: window ?? document?.defaultView ?? undefined, document };
}

function attempt<T>(read: () => T | null | undefined): T | undefined {
  try {
    return read() ?? undefined;
  } catch {
    return undefined;
  }
}
