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

/** The stored data of a site and its user: addresses, credentials, information, settings. */
export class CoreSiteRecord {
  oauthId?: number | null;
  /** Whether the site was added by a link, and not by the edition or the user. */
  isFromLink = false;

  private offlineDisabled = false;

  /**
   * @param id Absent for a site that isn't stored.
   * @param siteUrl Root address, without "/" at its end.
   * @param config As converted by `setConfig`.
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

  /** The id of the identity provider with which the user has logged in. */
  getOAuthId(): number | null | undefined {
    return this.oauthId;
  }

  setOAuthId(id: number | null | undefined): void {
    this.oauthId = id;
  }

  isOAuth(): boolean {
    return this.oauthId !== null && this.oauthId !== undefined;
  }

  /** Whether code from the site may run in the app: its plugins, and the pages of its packages. */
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

  /** The id of the course that is the site's front page. */
  getSiteHomeId(): number {
    return this.infos?.siteid || 1;
  }

  getSiteName(): string {
    return CoreConfigConstants.sitename || this.infos?.sitename || '';
  }

  /** @param checkPrefix Whether to accept the function under the name of the server extension too. */
  wsAvailable(method: string, checkPrefix = true): boolean {
    const functions = this.infos?.functionsByName ?? {};
    const names = checkPrefix ? [method, CoreConstants.WS_PREFIX + method] : [method];

    return names.some(name => Object.hasOwn(functions, name));
  }

  /**
   * The name under which the site offers a function, or `undefined`. Without site information, every function may be
   * available.
   */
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

  /** @param whenUndefined The result for a site that doesn't list its advanced features. */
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

  /** Also converts old names of disabled features, in the record itself. */
  setConfig(config: CoreSiteConfig | undefined): void {
    if (config) {
      config[DISABLED_FEATURES] = treatDisabledFeatures(config[DISABLED_FEATURES]);
    }
    this.config = config;
    this.calculateOfflineDisabled();
  }

  /** Returns stored settings, and never calls the site. */
  getStoredConfig(): CoreSiteConfig | undefined;
  getStoredConfig(name: string): string | undefined;
  getStoredConfig(name?: string): CoreSiteConfig | string | undefined {
    return name ? this.config?.[name] : this.config;
  }

  isFeatureDisabled(name: string): boolean {
    return !!this.config?.[DISABLED_FEATURES]?.split(',').includes(name);
  }

  /** Whether users who leave the site have to log in again afterwards. */
  endsSessions(): boolean {
    return Number(this.getStoredConfig('tool_mobile_forcelogout')) === 1;
  }

  /** Whether the site forbids offline use. */
  isOfflineDisabled(): boolean {
    return this.offlineDisabled;
  }

  /** Whether the user's token belongs to the service of the server extension. */
  checkIfAppUsesLocalMobile(): boolean {
    return !!this.infos?.functions?.some(({ name }) => name.includes(CoreConstants.WS_PREFIX));
  }

  /** Whether the site runs this release, or a later one. Several point releases can be given. */
  isVersionGreaterEqualThan(versions: string | string[]): boolean {
    return isVersionGreaterEqualThan(parseInt(this.infos?.version ?? '', 10), versions);
  }

  containsUrl(url: string | undefined): boolean {
    return addressBelongsToSite(url, this.getRootUrls());
  }

  /** The addresses of the site: the one that the app uses, and the one that the site reports. */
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
