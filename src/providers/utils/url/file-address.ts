import { removeEndingSlash } from '../text/plain';
import { addressBelongsToSite } from './ownership';
import { addParamsToUrl } from './params';

// The script that serves a file, and what it is asked for.
const FILE_SCRIPT = /^[^?#]*?(?:\/webservice)?\/pluginfile\.php(?=[/?])([^#]*)/;

/**
 * The address that gives a site's file to its user: with the user's access key in the path, or with the token where
 * there is no key. Credentials go to the given site only; every other address stays as it is.
 */
export function fixPluginfileURL(url: string, token: string, siteUrl: string, accessKey?: string): string {
  const file = fileOfSite(url, siteUrl);
  if (file === undefined || /[?&]token=/.test(file)) {
    return url;
  }

  // Built on the site's own address, so that an old http address of the same site can't take the credentials along.
  const site = removeEndingSlash(siteUrl);

  return accessKey && file.startsWith('/')
    ? `${site}/tokenpluginfile.php/${accessKey}${file}`
    : addParamsToUrl(`${site}/webservice/pluginfile.php${file}`, { token });
}

/** Whether the site may serve the file with the user's access key in the path. */
export function canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string): boolean {
  return !!accessKey && !!fileOfSite(url, siteUrl)?.startsWith('/');
}

/** Turns the address of a file back into the form without the user's token. */
export function unfixPluginfileURL(url: string | undefined, siteUrl?: string): string {
  const address = (url ?? '').replaceAll('&amp;', '&');
  if (siteUrl && !address.startsWith(`${removeEndingSlash(siteUrl)}/`)) {
    return address;
  }

  return address
    .replace('/webservice/pluginfile.php/', '/pluginfile.php/')
    .replace(/([?&])token=[^&]*&?/, '$1');
}

// A file with its reader's access key in the path, or with the token among what the script is asked.
const PERSONAL_ADDRESS =
  /\/(?:tokenpluginfile\.php\/[^\s"'<>/?#]+|webservice\/pluginfile\.php)(?=[/?])([^\s"'<>#)]*)/g;

/** Makes the addresses of files in a text what they are for everybody. */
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
