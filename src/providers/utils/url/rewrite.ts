import { cleanHtml } from '../text/clean';
import { escapeHTML } from '../text/escape';
import { getSchemeToFollow } from './kinds';

export function addOrRemoveWWW(url: string): string {
  if (!url) {
    return url;
  }

  return /https?:\/\/www\./.test(url)
    ? url.replace('www.', '')
    : url.replace('https://', 'https://www.').replace('http://', 'http://www.');
}

/** Completes the address that a user types for a site. */
export function formatURL(url: string): string {
  const address = url.trim();

  return (/^https?:\/\//i.test(address) ? address : `https://${address}`)
    .replace(/^https?/i, scheme => scheme.toLowerCase())
    .replace(/\/$/, '');
}

/**
 * Drops everything up to the last "://", and a "www." behind it. What is left doesn't tell whose address it is: an
 * address may carry another one in its parameters.
 */
export function removeProtocolAndWWW(url: string): string {
  return url.replace(/^.*:\/\//s, '').replace(/^www\./, '');
}

export function removeUrlParams(url: string): string | undefined {
  return url.split('?')[0] || undefined;
}

export function getLastFileWithoutParams(url: string): string {
  return url.slice(url.lastIndexOf('/') + 1).split('?')[0];
}

/** The whole of an address that was written for a page of the site. */
export function completeAddress(address: string, siteUrl: string): string {
  if (getSchemeToFollow(address)) {
    return address;
  }

  return address.startsWith('//')
    ? new URL(siteUrl).protocol + address
    : `${siteUrl}${address.startsWith('/') ? '' : '/'}${address}`;
}

/** The text may hold markup. */
export function buildLink(url: string, text: string): string {
  return cleanHtml(`<a href="${escapeHTML(url)}">${text}</a>`);
}
