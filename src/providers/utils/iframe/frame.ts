import { isLocalFileUrl, isPackageUrl } from '../../file/local-url';
import { isHttpURL } from '../url/kinds';
import { isVideoSite } from '../url/video';

/** The elements that can show another document. */
export const FRAME_TAGS = ['iframe', 'frame', 'object', 'embed'];

export type CoreFrameElement = HTMLElement & {
  src?: string;
  /** The address of an `object` element. */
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

/** The sandbox permissions of a page in a frame: everything except replacing the app's page. */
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

/**
 * Browsers show PDF files only in frames without a sandbox. A file with another extension could be a web page, which
 * needs the sandbox.
 */
const PAPER = /\.pdf$/i;

/** Sets the sandbox of a frame. Call it before the frame gets its address. */
export function restrictFrame(frame: HTMLIFrameElement, url: string): void {
  // With a referrer, a server could redirect the frame to a package, which would run as if the app had opened it. Video
  // sites need the referrer.
  frame.referrerPolicy = isLocalFileUrl(url) || isVideoSite(url) ? '' : 'no-referrer';
  if (!isLocalFileUrl(url)) {
    // Safari logs an error for permissions that it doesn't know.
    frame.setAttribute('sandbox', RIGHTS.filter(right => frame.sandbox.supports(right)).join(' '));
  } else if (!isPackageUrl(url) && !PAPER.test(url.split(/[?#]/)[0])) {
    frame.setAttribute('sandbox', '');
  } else {
    frame.removeAttribute('sandbox');
  }
}

/** The window and the document of a frame; only the window if the page is from another origin. */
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
