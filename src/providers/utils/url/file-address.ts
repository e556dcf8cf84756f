import { isLocalFileUrl } from '../../file/local-url';
import { removeEndingSlash } from '../text/plain';
import { addressBelongsToSite } from './ownership';
import { addParamsToUrl } from './params';
import { completeAddress } from './rewrite';

// The script that serves a file, with its path and parameters.
const FILE_SCRIPT = /^[^?#]*?(?:\/webservice)?\/pluginfile\.php(?=[/?])([^#]*)/;

/** Some sites only send the path of a file. Addresses of local files may be paths too, and stay as they are. */
export function completeFileAddress(address: string, siteUrl: string): string {
  return address?.startsWith('/') && !isLocalFileUrl(address) ? completeAddress(address, siteUrl) : address;
}

/**
 * Adds credentials to the address of a site's file: the user's access key in the path, or the token if there is no key.
 * Only files of the given site get them; every other address stays as it is.
 */
export function fixPluginfileURL(url: string, token: string, siteUrl: string, accessKey?: string): string {
  const file = fileOfSite(url, siteUrl);
  if (file === undefined || /[?&]token=/.test(file)) {
    return url;
  }

  // Built with the site's own address, so that credentials are never sent to an old http address of the same site.
  const site = removeEndingSlash(siteUrl);

  return accessKey && file.startsWith('/')
    ? `${site}/tokenpluginfile.php/${accessKey}${file}`
    : addParamsToUrl(`${site}/webservice/pluginfile.php${file}`, { token });
}

/** Whether the site can serve the file with the user's access key in the path. */
export function canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string): boolean {
  return !!accessKey && !!fileOfSite(url, siteUrl)?.startsWith('/');
}

/** Removes the user's token from the address of a file. */
export function unfixPluginfileURL(url: string | undefined, siteUrl?: string): string {
  const address = (url ?? '').replaceAll('&amp;', '&');
  if (siteUrl && !address.startsWith(`${removeEndingSlash(siteUrl)}/`)) {
    return address;
  }

  return address
    .replace('/webservice/pluginfile.php/', '/pluginfile.php/')
    .replace(/([?&])token=[^&]*&?/, '$1');
}

// The address of a file with its user's access key in the path, or with the token as a parameter.
const PERSONAL_ADDRESS =
  /\/(?:tokenpluginfile\.php\/[^\s"'<>/?#]+|webservice\/pluginfile\.php)(?=[/?])([^\s"'<>#)]*)/g;

/** Removes access keys and tokens from the addresses of files in a text, so that they work for all users. */
export function removeFileKeys(text: string): string {
  return text.replace(PERSONAL_ADDRESS, (_address, file: string) => {
    const shared = file
      .replace(/&(?:amp;)?token=\w+/g, '')
      .replace(/\?token=\w+(?:&(?:amp;)?(?=\w+=))?/, part => (part.includes('&') ? '?' : ''));

    return `/pluginfile.php${shared}`;
  });
}

function fileOfSite(url: string, siteUrl: string): string | undefined {
  const address = (url || '').replaceAll('&amp;', '&');

  return addressBelongsToSite(address, siteUrl) ? FILE_SCRIPT.exec(address)?.[1] : undefined;
}
