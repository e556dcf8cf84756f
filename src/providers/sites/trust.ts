import { CoreConfigConstants } from '../../configconstants';
import { isSameServer } from '../utils/url/ownership';

/**
 * Whether what a site sends may run in the app: its plugins, and the pages of its packages. They can do whatever the app
 * can, in all accounts of the device. So only the sites of the edition may send some. Where the edition names none, those
 * may that the user has typed or chosen.
 *
 * @param isFromLink Whether a link has brought the site.
 */
export function mayRunCode(siteUrl: string, isFromLink: boolean): boolean {
  const { siteurl } = CoreConfigConstants;
  const ownSites = typeof siteurl === 'string' ? [siteurl].filter(Boolean) : siteurl.map(({ url }) => url);

  return ownSites.length ? ownSites.some(url => isSameServer(siteUrl, url)) : !isFromLink;
}
