import { CoreConfigConstants } from '../../configconstants';
import { isSameServer } from '../utils/url/ownership';

/**
 * Whether code from a site may run in the app: its plugins, and the pages of its packages. It can do everything that the
 * app can, in all accounts on the device. So only the sites of the edition are allowed. If the edition has no fixed
 * sites, those that the user has typed or selected are.
 *
 * @param isFromLink Whether the site was added by a link.
 */
export function mayRunCode(siteUrl: string, isFromLink: boolean): boolean {
  const { siteurl } = CoreConfigConstants;
  const ownSites = typeof siteurl === 'string' ? [siteurl].filter(Boolean) : siteurl.map(({ url }) => url);

  return ownSites.length ? ownSites.some(url => isSameServer(siteUrl, url)) : !isFromLink;
}
