import { decodeURIComponentSafely } from '../text/escape';

/** Keys and values are appended unencoded: encode them before. Objects, arrays and missing values are left out. */
export function addParamsToUrl(
  url: string,
  params?: Record<string, any>,
  anchor?: string,
  boolToNumber?: boolean,
): string {
  const pairs = Object.entries(params ?? {})
    .filter(([, value]) => value !== undefined && typeof value !== 'object')
    .map(([key, value]) => `${key}=${boolToNumber && typeof value === 'boolean' ? Number(value) : value}`);
  // The part after the "#" is never sent to a site.
  const [, address, hash] = /^([^#]*)(.*)$/s.exec(url)!;
  const separator = address.includes('?') ? '&' : '?';

  return address + (pairs.length ? separator + pairs.join('&') : '') + (anchor ? `#${anchor}` : hash);
}

/** The decoded parameters of an address by name, with the part after its "#" as `urlHash`. */
export function extractUrlParams(url: string | undefined): Record<string, string> {
  const [, query, hash] = /^[^?#]*(?:\?([^#]*))?(?:#(.*))?/s.exec(url ?? '') ?? [];
  const pairs = (query ?? '')
    .replaceAll('&amp;', '&')
    .split('&')
    .filter(pair => pair)
    .map(pair => {
      const [name, ...value] = pair.split('=');

      return [decodeURIComponentSafely(name), decodeURIComponentSafely(value.join('='))];
    });

  return Object.fromEntries(hash === undefined ? pairs : [...pairs, ['urlHash', hash]]);
}
