import { CoreConstants } from '@constants';
import type { CoreSiteInfo } from '@providers/site-functions';
import { mayRunCode } from '@providers/sites/trust';
import { treatDisabledFeatures } from '@providers/utils/text/disabled-features';
import { addressBelongsToSite } from '@providers/utils/url/ownership';
import { addParamsToUrl } from '@providers/utils/url/params';
import { CoreConfigConstants } from '../../configconstants';
import { isVersionGreaterEqualThan } from './releases';

/** The site's settings for the app, name to value. */
export type CoreSiteConfig = Record<string, string>;

const DISABLED_FEATURES = 'tool_mobile_disabledfeatures';

/** What is known of a site and of its user without asking anybody: addresses, credentials, information, settings. */
export class CoreSiteRecord {
  oauthId?: number | null;
  /** Whether a link has brought the site, rather than the edition or the user. */
  isFromLink = false;

  private offlineDisabled = false;

  /**
   * @param id Absent for a site that isn't stored.
   * @param siteUrl Root address, without "/" at its end.
   * @param config As `setConfig` left it.
   */
  constructor(
    public id: string | undefined,
    public siteUrl: string,
    public token = '',
    public infos?: CoreSiteInfo,
    public privateToken = '',
    public config?: CoreSiteConfig,
    public loggedOut?: boolean,
  ) {
    if (infos) {
      this.setInfo(infos);
    }
    this.calculateOfflineDisabled();
  }

  getId(): string | undefined {
    return this.id;
  }

  getURL(): string {
    return this.siteUrl;
  }

  getToken(): string {
    return this.token;
  }

  getPrivateToken(): string {
    return this.privateToken;
  }

  getInfo(): CoreSiteInfo | undefined {
    return this.infos;
  }

  setToken(token: string): void {
    this.token = token;
  }

  setPrivateToken(privateToken: string): void {
    this.privateToken = privateToken;
  }

  isLoggedOut(): boolean {
    return !!this.loggedOut;
  }

  setLoggedOut(loggedOut: boolean | number): void {
    this.loggedOut = !!loggedOut;
  }

  /** The identity provider that the user logged in with. */
  getOAuthId(): number | null | undefined {
    return this.oauthId;
  }

  setOAuthId(id: number | null | undefined): void {
    this.oauthId = id;
  }

  isOAuth(): boolean {
    return this.oauthId !== null && this.oauthId !== undefined;
  }

  /** Whether what the site sends may run in the app: its plugins, and the pages of its packages. */
  mayRunCode(): boolean {
    return mayRunCode(this.siteUrl, this.isFromLink);
  }

  setInfo(info: CoreSiteInfo): void {
    this.infos = info;
    if (info.functions) {
      info.functionsByName = Object.fromEntries(info.functions.map(entry => [entry.name, entry]));
    }
  }

  getUserId(): number | undefined {
    return this.infos?.userid;
  }

  /** The course that is the site's front page. */
  getSiteHomeId(): number {
    return this.infos?.siteid || 1;
  }

  getSiteName(): string {
    return CoreConfigConstants.sitename || this.infos?.sitename || '';
  }

  /** @param checkPrefix Whether the form of the function that the server extension offers counts too. */
  wsAvailable(method: string, checkPrefix = true): boolean {
    const functions = this.infos?.functionsByName ?? {};
    const names = checkPrefix ? [method, CoreConstants.WS_PREFIX + method] : [method];

    return names.some(name => Object.hasOwn(functions, name));
  }

  /** The name under which the site offers a function, if it does. Without information, any function may be there. */
  getAvailableFunction(method: string): string | undefined {
    if (!this.infos || this.wsAvailable(method, false)) {
      return method;
    }

    return this.wsAvailable(method) ? CoreConstants.WS_PREFIX + method : undefined;
  }

  canAccessMyFiles(): boolean {
    return !!this.infos && (this.infos.usercanmanageownfiles ?? true);
  }

  canDownloadFiles(): boolean {
    return !!this.infos?.downloadfiles;
  }

  canUploadFiles(): boolean {
    return !!this.infos?.uploadfiles;
  }

  /** @param whenUndefined The answer for a site that lists no advanced features. */
  canUseAdvancedFeature(feature: string, whenUndefined = true): boolean {
    if (!this.infos) {
      return false;
    }

    return (
      this.infos.advancedfeatures?.every(
        ({ name, value }) => name !== feature || parseInt(String(value), 10) !== 0,
      ) ?? whenUndefined
    );
  }

  /** Rewrites the names of switched-off features in the record itself. */
  setConfig(config: CoreSiteConfig | undefined): void {
    if (config) {
      config[DISABLED_FEATURES] = treatDisabledFeatures(config[DISABLED_FEATURES]);
    }
    this.config = config;
    this.calculateOfflineDisabled();
  }

  /** Reads what is stored on the object, never the site. */
  getStoredConfig(): CoreSiteConfig | undefined;
  getStoredConfig(name: string): string | undefined;
  getStoredConfig(name?: string): CoreSiteConfig | string | undefined {
    return name ? this.config?.[name] : this.config;
  }

  isFeatureDisabled(name: string): boolean {
    return !!this.config?.[DISABLED_FEATURES]?.split(',').includes(name);
  }

  /** Whether the site forbids offline use. */
  isOfflineDisabled(): boolean {
    return this.offlineDisabled;
  }

  /** Whether the user's token belongs to the service of the server extension. */
  checkIfAppUsesLocalMobile(): boolean {
    return !!this.infos?.functions?.some(({ name }) => name.includes(CoreConstants.WS_PREFIX));
  }

  /** Whether the site runs a release, or one of several point releases, or a later one. */
  isVersionGreaterEqualThan(versions: string | string[]): boolean {
    return isVersionGreaterEqualThan(parseInt(this.infos?.version ?? '', 10), versions);
  }

  containsUrl(url: string | undefined): boolean {
    return addressBelongsToSite(url, this.getRootUrls());
  }

  /** The addresses that the site goes by: the one it is reached at, and the one it reports of itself. */
  getRootUrls(): (string | undefined)[] {
    return [this.siteUrl, this.infos?.siteurl];
  }

  /** Parameters and anchor are appended as written. */
  createSiteUrl(path: string, params?: Record<string, any>, anchor?: string): string {
    return addParamsToUrl(this.siteUrl + path, params, anchor);
  }

  private calculateOfflineDisabled(): void {
    this.offlineDisabled = this.isFeatureDisabled('NoDelegate_CoreOffline');
  }
}
