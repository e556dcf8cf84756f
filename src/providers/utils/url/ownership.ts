import { isHttpURL } from './kinds';

/**
 * Whether an address belongs to a site that is known by one or more addresses (the stored one, the one the site
 * reports of itself). Host without "www.", port and whole path segments must agree; http or https doesn't matter,
 * and the address may lack its scheme, as users write it.
 */
export function addressBelongsToSite(address: string | undefined, siteUrls: SiteUrls): boolean {
  const asked = parseWebAddress(address);

  return !!asked && parseSiteUrls(siteUrls).some(site => isWithin(asked, site));
}

/** Whether an address is the site's own front address, with nothing behind it. */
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
 * Whether an address leads to the server of a site: to the same root address, and with https where the site has it. Only
 * then are both the same, whatever a server says of itself.
 */
export function isSameServer(address: string, siteUrl: string): boolean {
  return isSiteRootAddress(address, siteUrl) && mayReceiveCredentials(address, siteUrl);
}

/** Whether a site lies in a folder of another site. */
export function isSiteWithin(siteUrl: string, outerUrl: string): boolean {
  return addressBelongsToSite(siteUrl, outerUrl) && !addressBelongsToSite(outerUrl, siteUrl);
}

/**
 * Whether a token, key or automatic login of a site may go to an address. It must belong to the site, and a site that
 * is reached by https gets them only over https.
 */
export function mayReceiveCredentials(address: string | undefined, siteUrls: SiteUrls): boolean {
  if (!address || !isHttpURL(address) || !addressBelongsToSite(address, siteUrls)) {
    return false;
  }

  return /^https/i.test(address) || parseSiteUrls(siteUrls).every(site => site.protocol === 'http:');
}

type SiteUrls = string | readonly (string | undefined)[];

// A host, perhaps with a port, at the very start: nothing that a browser would read as a scheme, path or user name.
const HOST_FIRST = /^[^\s/\\:?#@]+(?::\d+)?(?:[/?#]|$)/;

/** The browser's own parser decides what the host is, since it is also the one that will open the address. */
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
