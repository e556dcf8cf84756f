import { decodeURIComponentSafely } from '@providers/utils/text/escape';
import { getUsernameFromUrl, isHttpURL } from '@providers/utils/url/kinds';
import { CoreConfigConstants } from '../../../../configconstants';

/** The kinds of addresses with the app's own scheme. */
export type CustomAddressForm = 'token' | 'link' | 'plain';

interface CustomAddress {
  form: CustomAddressForm;
  /** The part after the scheme and the prefix of its kind. */
  content: string;
}

const SCHEME = `${CoreConfigConstants.customurlscheme}://`;

/** Parses an address. Returns undefined if it hasn't the app's scheme, which may be anywhere in the text. */
export function parseCustomAddress(address: string | undefined): CustomAddress | undefined {
  const start = address?.indexOf(SCHEME) ?? -1;
  if (start < 0) {
    return undefined;
  }
  const text = dropEnding(decodeWhole(dropEnding(address!.slice(start + SCHEME.length))));
  if (text.startsWith('token=')) {
    return { form: 'token', content: decodeURIComponentSafely(text.slice('token='.length)) };
  }
  if (text.startsWith('link=')) {
    const link = text.slice('link='.length);

    return {
      form: 'link',
      content: restoreProtocol(link.includes('://') ? link : decodeURIComponentSafely(link)),
    };
  }
  // Encoded parts after the site's address belong to its parameters.
  const siteUrl = text.split('?')[0];

  return {
    form: 'plain',
    content: restoreProtocol(decodeURIComponentSafely(siteUrl)) + text.slice(siteUrl.length),
  };
}

/**
 * Separates the user name from the address of a site. Throws without a message if users would read another host in the
 * address than browsers do.
 */
export function splitUsername(address: string): { username?: string; rest: string } {
  const { host, username, password } = parseWebAddress(address);
  if (!username && !password) {
    return { rest: address };
  }
  const name = getUsernameFromUrl(address) ?? '';
  const rest = address.replace(`${name}@`, '');
  const remaining = parseWebAddress(rest);
  if (password || remaining.username || remaining.host !== host) {
    throw undefined;
  }

  return { username: name, rest };
}

/** The host is read by the browser's own parser. */
function parseWebAddress(address: string): URL {
  const url = isHttpURL(address) ? address : `https://${address}`;
  if (!URL.canParse(url)) {
    throw undefined;
  }

  return new URL(url);
}

/**
 * Decodes an address that was encoded as a whole. Others aren't decoded: their encoded parts belong to parameters, and
 * would be split at the wrong places.
 */
function decodeWhole(text: string): string {
  return /[/:?#&=@]/.test(text) ? text : decodeURIComponentSafely(text);
}

/** Some systems add a slash at the end of an address, and some sites a "#". */
function dropEnding(text: string): string {
  return text.replace(/\/?#?\/?$/, '');
}

/** Some systems remove the colon of an address inside another one. */
function restoreProtocol(text: string): string {
  return text.replace(/^(https?)\/\//, '$1://');
}
