export function isAbsoluteURL(url: string): boolean {
  return /^[^:]{2,}:\/\/|^(?:tel|mailto|geo):/.test(url);
}

export function isHttpURL(url: string | undefined): boolean {
  return /^https?:\/\/./i.test(url ?? '');
}

/** Whether the address goes through one of the site's file scripts that take the user's token. */
export function isPluginFileUrl(url: string | undefined): boolean {
  return !!url?.includes('/pluginfile.php');
}

export function isThemeImageUrl(url: string | undefined): boolean {
  return !!url?.includes('/theme/image.php');
}

export function isGravatarUrl(url: string | undefined): boolean {
  return !!url?.includes('gravatar.com/avatar');
}

/** Whether the address, met in a text, is a file to download with it. */
export function isDownloadableUrl(url: string | undefined): boolean {
  return isPluginFileUrl(url) || isThemeImageUrl(url) || isGravatarUrl(url);
}

export function getUrlProtocol(url: string | undefined): string | undefined {
  return /^([^/:.?]+):\/\//.exec(url ?? '')?.[1];
}

/** The scheme of any kind of address, "mailto" for one. Schemes in capitals don't count. */
export function getUrlScheme(url: string | undefined): string | undefined {
  return /^([a-z][a-z0-9+.-]*):/.exec(url ?? '')?.[1];
}

/** The user name in front of a site's address, as links into the app carry it. */
export function getUsernameFromUrl(url: string): string | undefined {
  return /^(?:[^?@/]*:\/\/)?([^@/|?]*)@/.exec(url)?.[1];
}

/** The scheme of an address as a browser reads it: in lower case, without white space and control characters. */
export function getSchemeToFollow(url: string | undefined): string | undefined {
  // eslint-disable-next-line no-control-regex
  const address = (url ?? '').replace(/[\u0000-\u0020]/g, '').toLowerCase();

  return getUrlScheme(address);
}

/** Whether following the address would run a script, or show a page that the address itself holds. */
export function isScriptUrl(url: string | undefined): boolean {
  return ['javascript', 'vbscript', 'data'].includes(getSchemeToFollow(url) ?? '');
}
