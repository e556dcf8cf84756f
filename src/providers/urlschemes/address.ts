import { CoreConfigConstants } from '../../configconstants';

/** The ways in which an address of the app's own scheme can ask for something. */
export type CustomAddressForm = 'token' | 'link' | 'plain';

const SCHEME = `${CoreConfigConstants.customurlscheme}://`;

/** The form of an address, or nothing when it isn't one of the app's scheme. */
export function customAddressForm(address: string): CustomAddressForm | undefined {
  if (!address?.startsWith(SCHEME)) {
    return undefined;
  }
  if (address.startsWith(`${SCHEME}token=`)) {
    return 'token';
  }

  return address.startsWith(`${SCHEME}link=`) ? 'link' : 'plain';
}

/** What an address says behind the scheme and the mark of its form. */
export function customAddressContent(address: string): string {
  const content = address.replace(SCHEME, '').replace(/^(?:token|link)=/, '');

  return restoreProtocol(dropEnding(decodeWhole(content)));
}

/**
 * An address may arrive wholly encoded. One that doesn't is left alone: what is encoded in it belongs to its
 * parameters, and decoding them too early would tear them apart.
 */
function decodeWhole(content: string): string {
  if (!/^https?%3A/i.test(content) && !/^[\w%]+$/.test(content)) {
    return content;
  }
  try {
    return decodeURIComponent(content);
  } catch {
    return content;
  }
}

/** Some systems add a slash to an address, and some sites a "#". */
function dropEnding(content: string): string {
  return content.replace(/\/?#?\/?$/, '');
}

/** Some systems drop the colon of an address inside an address. */
function restoreProtocol(content: string): string {
  return content.replace(/^(https?)\/\//, '$1://');
}
