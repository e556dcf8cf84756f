import { isLocalFileUrl } from '../../file/local-url';
import { isHttpURL } from '../url/kinds';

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
