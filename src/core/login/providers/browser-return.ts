import { decodeURIComponentSafely } from '@providers/utils/text/escape';
import { CoreConfigConstants } from '../../../configconstants';

/** Browsers only allow web pages to register schemes with this prefix. */
const SCHEME = `web+${CoreConfigConstants.customurlscheme}`;
const MARK = '#return=';
const CHANNEL = 'orvane-browser-return';
/** Milliseconds that the tab of a returned login waits for an answer from the open app. */
const PATIENCE = 1500;

/** Whether this browser can open addresses with a custom scheme in a web page. */
export function canClaimReturnScheme(): boolean {
  return isSecureContext && 'registerProtocolHandler' in navigator;
}

/**
 * Registers this app in the browser for addresses of the scheme, and returns the scheme. Must be called directly after a
 * tap. The address is passed after "#", so that no server sees the token in it.
 */
export function claimReturnScheme(): string {
  if (canClaimReturnScheme()) {
    navigator.registerProtocolHandler(SCHEME, `${document.baseURI.split('#')[0]}${MARK}%s`);
  }

  return SCHEME;
}

/**
 * Returns the result of a browser login from this page's address, and removes it there. Any page can open the app with
 * some text after "#", so everything else is ignored, and so are pages in frames.
 */
export function takeBrowserReturn(): string | undefined {
  if (!location.hash.startsWith(MARK)) {
    return undefined;
  }
  const address = decodeURIComponentSafely(location.hash.slice(MARK.length));
  // The token must not remain in the address or in the browser's history.
  history.replaceState(null, '', document.baseURI);

  return window === window.top && isReturn(address) ? address : undefined;
}

/** Passes a returned login to the app if it is open in another tab. Returns whether it is. */
export function handOver(address: string): Promise<boolean> {
  const channel = new BroadcastChannel(CHANNEL);

  return new Promise<boolean>(resolve => {
    channel.onmessage = () => resolve(true);
    setTimeout(() => resolve(false), PATIENCE);
    channel.postMessage(address);
  }).finally(() => channel.close());
}

/** Receives returned logins from other tabs. */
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
