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

/** The address with which the browser has opened this page after a login; nothing when it opened it for anything else. */
export function getBrowserReturn(): string | undefined {
  return location.hash.startsWith(MARK) ? decodeURIComponent(location.hash.slice(MARK.length)) : undefined;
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
  channel.onmessage = ({ data }: MessageEvent<string>) => {
    if (typeof data === 'string' && data.startsWith(`${SCHEME}:`)) {
      channel.postMessage({ isTaken: true });
      take(data);
    }
  };
}
