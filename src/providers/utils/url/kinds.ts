export function isAbsoluteURL(url: string): boolean {
  return /^[^:]{2,}:\/\/|^(?:tel|mailto|geo):/.test(url);
}

export function isHttpURL(url: string | undefined): boolean {
  return /^https?:\/\/./i.test(url ?? '');
}

/** Whether the address uses one of the site's file scripts that accept the user's token. */
export function isPluginFileUrl(url: string | undefined): boolean {
  return !!url?.includes('/pluginfile.php');
}

export function isThemeImageUrl(url: string | undefined): boolean {
  return !!url?.includes('/theme/image.php');
}

export function isGravatarUrl(url: string | undefined): boolean {
  return !!url?.includes('gravatar.com/avatar');
}

/** Whether the address leads to a file that is downloaded together with the text it is in. */
export function isDownloadableUrl(url: string | undefined): boolean {
  return isPluginFileUrl(url) || isThemeImageUrl(url) || isGravatarUrl(url);
}

export function getUrlProtocol(url: string | undefined): string | undefined {
  return /^([^/:.?]+):\/\//.exec(url ?? '')?.[1];
}

/** The scheme of any address, for example "mailto". Schemes in capitals aren't recognized. */
export function getUrlScheme(url: string | undefined): string | undefined {
  return /^([a-z][a-z0-9+.-]*):/.exec(url ?? '')?.[1];
}

/** The user name before a site's address, as links to the app contain it. */
export function getUsernameFromUrl(url: string): string | undefined {
  return /^(?:[^?@/]*:\/\/)?([^@/|?]*)@/.exec(url)?.[1];
}

/** The scheme of an address as a browser reads it: in lower case, without white space and control characters. */
export function getSchemeToFollow(url: string | undefined): string | undefined {
  // eslint-disable-next-line no-control-regex
  const address = (url ?? '').replace(/[\u0000-\u0020]/g, '').toLowerCase();

  return getUrlScheme(address);
}

/** Whether opening the address would run a script, or show a page that is contained in the address itself. */
export function isScriptUrl(url: string | undefined): boolean {
  return ['javascript', 'vbscript', 'data'].includes(getSchemeToFollow(url) ?? '');
}
