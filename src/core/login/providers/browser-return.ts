import { decodeURIComponentSafely } from '@providers/utils/text/escape';
import { CoreConfigConstants } from '../../../configconstants';

/** Browsers let pages register only schemes that begin so. */
const SCHEME = `web+${CoreConfigConstants.customurlscheme}`;
const MARK = '#return=';
const CHANNEL = 'orvane-browser-return';
/** How long the tab of a return waits for the open app, in milliseconds. */
const PATIENCE = 1500;

/** Whether this browser hands addresses of a scheme of its own to a page. */
export function canClaimReturnScheme(): boolean {
  return isSecureContext && 'registerProtocolHandler' in navigator;
}

/**
 * Has the browser send addresses of the scheme to this app, and gives the scheme. It has to be called right after a tap.
 * The address stands behind "#", so that no server gets to see the token in it.
 */
export function claimReturnScheme(): string {
  if (canClaimReturnScheme()) {
    navigator.registerProtocolHandler(SCHEME, `${document.baseURI.split('#')[0]}${MARK}%s`);
  }

  return SCHEME;
}

/**
 * Takes the result of a browser login out of the address of this page. Any page may open the app with something behind
 * its "#", so nothing else counts there, nor anything in a frame.
 */
export function takeBrowserReturn(): string | undefined {
  if (!location.hash.startsWith(MARK)) {
    return undefined;
  }
  const address = decodeURIComponentSafely(location.hash.slice(MARK.length));
  // The token must not stay in the address, nor in the browser's history.
  history.replaceState(null, '', document.baseURI);

  return window === window.top && isReturn(address) ? address : undefined;
}

/** Hands a return to the app that is open in another tab. Tells whether there is one. */
export function handOver(address: string): Promise<boolean> {
  const channel = new BroadcastChannel(CHANNEL);

  return new Promise<boolean>(resolve => {
    channel.onmessage = () => resolve(true);
    setTimeout(() => resolve(false), PATIENCE);
    channel.postMessage(address);
  }).finally(() => channel.close());
}

/** Takes the returns that other tabs hand over. */
export function receiveReturns(take: (address: string) => void): void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = ({ data }: MessageEvent<unknown>) => {
    if (isReturn(data)) {
      channel.postMessage({ isTaken: true });
      take(data);
    }
  };
}

function isReturn(address: unknown): address is string {
  return typeof address === 'string' && address.startsWith(`${SCHEME}://token=`);
}
