import { CoreConfigConstants } from '../../configconstants';
import { decodeURIComponentSafely } from '../utils/text/escape';

/** The ways in which an address of the app's own scheme can ask for something. */
export type CustomAddressForm = 'token' | 'link' | 'plain';

interface CustomAddress {
  form: CustomAddressForm;
  /** What it says behind the scheme and the mark of its form. */
  content: string;
}

const SCHEME = `${CoreConfigConstants.customurlscheme}://`;

/** Reads an address. Gives nothing when it isn't one of the app's scheme, which may stand anywhere in it. */
export function parseCustomAddress(address: string | undefined): CustomAddress | undefined {
  const start = address?.indexOf(SCHEME) ?? -1;
  if (start < 0) {
    return undefined;
  }
  const text = dropEnding(decodeWhole(dropEnding(address!.slice(start + SCHEME.length))));
  if (text.startsWith('token=')) {
    return { form: 'token', content: decodeURIComponentSafely(text.slice('token='.length)) };
  }
  const isLink = text.startsWith('link=');
  const content = isLink ? text.slice('link='.length) : text;

  return { form: isLink ? 'link' : 'plain', content: restoreProtocol(decodeWhole(content)) };
}

/**
 * An address may arrive wholly encoded. One that doesn't is left alone: what is encoded in it belongs to its
 * parameters, and decoding them too early would tear them apart.
 */
function decodeWhole(text: string): string {
  return /[/:?#&=@]/.test(text) ? text : decodeURIComponentSafely(text);
}

/** Some systems add a slash to an address, and some sites a "#". */
function dropEnding(text: string): string {
  return text.replace(/\/?#?\/?$/, '');
}

/** Some systems drop the colon of an address inside an address. */
function restoreProtocol(text: string): string {
  return text.replace(/^(https?)\/\//, '$1://');
}
