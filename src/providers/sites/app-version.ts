import type { CoreSiteConfig } from '@classes/site';
import { CoreConfigConstants } from '../../configconstants';
import type { CoreAppProvider } from '../app';
import type { CoreSitePublicConfig } from '../site-functions';
import { convertVersionName } from './versions';

type Config = CoreSitePublicConfig | CoreSiteConfig;

/** Whether a site requires a newer app. */
export function needsNewerApp(config?: Config): boolean {
  const required = config?.['tool_mobile_minimumversion'];

  return !!required && convertVersionName(required) > convertVersionName(CoreConfigConstants.versionname);
}

/** The link to a newer app: the site's own links take precedence. */
export function getDownloadLink(config: Config, device: CoreAppProvider): string {
  const {
    tool_mobile_androidappid: android,
    tool_mobile_iosappid: ios,
    tool_mobile_setuplink: setup,
  } = config;
  if (device.isAndroid() && android) {
    return `market://details?id=${android}`;
  }
  if (device.isIOS() && ios) {
    return `itms-apps://apps.apple.com/app/id${ios}`;
  }

  return setup || CoreConfigConstants.downloadpages[device.isMobile() ? 'mobile' : 'desktop'];
}
