import { isHttpURL } from './kinds';

/**
 * Whether an address belongs to a site with one or more known addresses (the stored one, the one that the site reports).
 * Host without "www.", port and whole path segments must match; http or https doesn't matter, and the scheme may be
 * missing, as users type it.
 */
export function addressBelongsToSite(address: string | undefined, siteUrls: SiteUrls): boolean {
  const asked = parseWebAddress(address);

  return !!asked && parseSiteUrls(siteUrls).some(site => isWithin(asked, site));
}

export function isSiteRootAddress(address: string | undefined, siteUrls: SiteUrls): boolean {
  const asked = parseWebAddress(address);

  return (
    !!asked &&
    !asked.search &&
    !asked.hash &&
    parseSiteUrls(siteUrls).some(site => isWithin(asked, site) && folder(asked) === folder(site))
  );
}

/**
 * Whether an address leads to the server of a site: same root address, and https if the site uses it. Only then they are
 * surely the same server, whatever address a server reports.
 */
export function isSameServer(address: string, siteUrl: string): boolean {
  return isSiteRootAddress(address, siteUrl) && mayReceiveCredentials(address, siteUrl);
}

/** Whether a site is in a folder of another site. */
export function isSiteWithin(siteUrl: string, outerUrl: string): boolean {
  return addressBelongsToSite(siteUrl, outerUrl) && !addressBelongsToSite(outerUrl, siteUrl);
}

/**
 * Whether a token, key or automatic login of a site may be sent to an address. The address must belong to the site, and
 * must use https if the site does.
 */
export function mayReceiveCredentials(address: string | undefined, siteUrls: SiteUrls): boolean {
  if (!address || !isHttpURL(address) || !addressBelongsToSite(address, siteUrls)) {
    return false;
  }

  return /^https/i.test(address) || parseSiteUrls(siteUrls).every(site => site.protocol === 'http:');
}

type SiteUrls = string | readonly (string | undefined)[];

// A host at the very start, maybe with a port: nothing that a browser would read as a scheme, path or user name.
const HOST_FIRST = /^[^\s/\\:?#@]+(?::\d+)?(?:[/?#]|$)/;

/** The host is read by the browser's own parser, since the browser will also open the address. */
function parseWebAddress(address: string | undefined): URL | null {
  const text = address?.trim() ?? '';
  const url = isHttpURL(text) ? text : HOST_FIRST.test(text) ? `https://${text}` : '';

  return URL.canParse(url) ? new URL(url) : null;
}

function parseSiteUrls(siteUrls: SiteUrls): URL[] {
  const texts = typeof siteUrls === 'string' ? [siteUrls] : siteUrls;

  return texts.map(parseWebAddress).filter(url => url !== null);
}

function isWithin(address: URL, site: URL): boolean {
  return (
    host(address) === host(site) && address.port === site.port && folder(address).startsWith(folder(site))
  );
}

function host(url: URL): string {
  return url.hostname.replace(/^www\./, '');
}

function folder(url: URL): string {
  return url.pathname.endsWith('/') ? url.pathname : `${url.pathname}/`;
}
