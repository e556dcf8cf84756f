import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CoreLocalMobileCheckAnswer, CoreSitePublicConfig } from '@providers/site-functions';
import { isSameServer } from '@providers/utils/url/ownership';
import { addOrRemoveWWW } from '@providers/utils/url/rewrite';
import { CoreWSAjaxError, CoreWSProvider } from '@providers/ws';
import { CoreConfigConstants } from '../../configconstants';
import type { CoreSite } from '../site';

/** Answer of the server extension's check. */
export interface CoreLocalMobileResponse {
  /** How the user must log in: 2 in the system's browser, 3 in a browser inside the app, else in the app. */
  code: number;
  /** Name of the extended service; absent when the extension is. */
  service?: string;
  /** Whether the standard service handles that login too. */
  coreSupported?: boolean;
  /** Translation key of a remark for the user. */
  warning?: string;
}

const SITE_IN_MAINTENANCE = 1;
const WEB_SERVICES_DISABLED = 2;
const EXTENDED_SERVICE_DISABLED = 3;
const ALL_SERVICES_DISABLED = 4;

const CHECK_ERRORS = new Map([
  [SITE_IN_MAINTENANCE, 'core.login.siteinmaintenance'],
  [WEB_SERVICES_DISABLED, 'core.login.webservicesnotenabled'],
  [ALL_SERVICES_DISABLED, 'core.login.mobileservicesnotenabled'],
]);

/** Where the site has people get a newer app. Without encryption, somebody on the way could name another one. */
const APP_LINKS = ['tool_mobile_androidappid', 'tool_mobile_iosappid', 'tool_mobile_setuplink'] as const;

/** Asks a site how it wants to be used. No login is needed for that. */
export class CoreSiteConfiguration {
  private readonly translate = inject(TranslateService);
  private readonly ws = inject(CoreWSProvider);

  constructor(private readonly site: CoreSite) {}

  /** Looks for the server extension. Fails with a text for the user. */
  async checkLocalMobilePlugin(retrying = false): Promise<CoreLocalMobileResponse> {
    const service = CoreConfigConstants.wsextservice;
    if (!service) {
      return { code: 0 };
    }

    let answer: CoreLocalMobileCheckAnswer | null;
    try {
      answer = await this.ws.postForm(`${this.site.siteUrl}/local/mobile/check.php`, { service });
    } catch {
      return { code: 0 };
    }

    if (answer?.errorcode === 'requirecorrectaccess') {
      // A second refusal puts the address back.
      this.site.siteUrl = addOrRemoveWWW(this.site.siteUrl);
      if (retrying) {
        throw answer.error;
      }

      return this.checkLocalMobilePlugin(true);
    }
    if (answer?.code === undefined || answer.code === null) {
      return { code: 0, warning: 'core.login.localmobileunexpectedresponse' };
    }

    const code = parseInt(String(answer.code), 10);
    if (!answer.error) {
      return { code, service, coreSupported: !!answer.coresupported };
    }
    if (code === EXTENDED_SERVICE_DISABLED) {
      return { code: 0 };
    }
    throw this.translate.instant(CHECK_ERRORS.get(code) ?? 'core.unexpectederror');
  }

  /**
   * Reads what the site tells everybody. A site that isn't stored yet is from now on asked at the address that it gives;
   * an account stays at the server where it was made. Fails with a `CoreWSAjaxError`.
   */
  async getPublicConfig(): Promise<CoreSitePublicConfig> {
    const { id, siteUrl } = this.site;
    const config = await this.readPublicConfig();
    const rootUrl = config?.httpswwwroot;
    if (config && !isSecure(siteUrl)) {
      APP_LINKS.forEach(name => delete config[name]);
    }

    if (rootUrl && (id ? isSameServer(rootUrl, siteUrl) : isSecure(rootUrl) || !isSecure(siteUrl))) {
      this.site.siteUrl = rootUrl;
    }

    return config;
  }

  private async readPublicConfig(): Promise<CoreSitePublicConfig> {
    const method = 'tool_mobile_get_public_config';
    const { siteUrl, infos } = this.site;

    try {
      return await this.ws.callAjax(method, {}, { siteUrl });
    } catch (error) {
      const hasOtherEndpoint = !infos || this.site.isVersionGreaterEqualThan('3.8');
      if ((error as CoreWSAjaxError).errorcode !== 'codingerror' || !hasOtherEndpoint) {
        throw error;
      }

      return this.ws.callAjax(method, {}, { siteUrl, noLogin: true, useGet: true }).catch(secondError => {
        throw infos ? secondError : error;
      });
    }
  }
}

function isSecure(url: string): boolean {
  return url.toLowerCase().startsWith('https:');
}
