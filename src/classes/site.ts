import { CoreSiteInfo, CoreSitePublicConfig, CoreUploadAnswer } from '@providers/site-functions';
import { CoreTransferProgress, CoreWSUploadOptions } from '@providers/ws';
import { SQLiteDB } from './sqlitedb';
import { CoreSiteRequestPreSets } from './site/presets';

export type { CoreSiteInfo, CoreSitePublicConfig } from '@providers/site-functions';
export type { CoreSiteRequestPreSets } from './site/presets';

/** The site's settings for the app, name to value. */
export type CoreSiteConfig = Record<string, string>;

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

/**
 * One site as one user: what the site told about itself, the user's credentials, the site's own database, and the one
 * road to its web services. Made by `CoreSitesFactoryProvider`, inside an injection context.
 */
export class CoreSite {
  static readonly REQUEST_QUEUE_DELAY = 50;
  static readonly REQUEST_QUEUE_LIMIT = 10;
  static readonly REQUEST_QUEUE_FORCE_WS = false;
  static readonly FREQUENCY_USUALLY = 0;
  static readonly FREQUENCY_OFTEN = 1;
  static readonly FREQUENCY_SOMETIMES = 2;
  static readonly FREQUENCY_RARELY = 3;
  static readonly WS_CACHE_TABLE = 'wscache';
  static readonly CONFIG_TABLE = 'core_site_config';
  static readonly MINIMUM_ORVANE_VERSION = '3.1';

  constructor(
    public id: string | undefined,
    public siteUrl: string,
    public token?: string,
    public infos?: CoreSiteInfo,
    public privateToken?: string,
    public config?: CoreSiteConfig,
    public loggedOut?: boolean,
  ) {}

  getId(): string | undefined {
    throw new Error('Not built yet');
  }

  getURL(): string {
    throw new Error('Not built yet');
  }

  getToken(): string | undefined {
    throw new Error('Not built yet');
  }

  getPrivateToken(): string | undefined {
    throw new Error('Not built yet');
  }

  getInfo(): CoreSiteInfo | undefined {
    throw new Error('Not built yet');
  }

  /** The site's own database. Only a site without id has none. */
  getDb(): SQLiteDB {
    throw new Error('Not built yet');
  }

  /** Gives the site its id, and with it its database. */
  setId(_id: string): void {
    throw new Error('Not built yet');
  }

  setToken(_token: string): void {
    throw new Error('Not built yet');
  }

  setPrivateToken(_privateToken: string): void {
    throw new Error('Not built yet');
  }

  isLoggedOut(): boolean {
    throw new Error('Not built yet');
  }

  setLoggedOut(_loggedOut: boolean | number): void {
    throw new Error('Not built yet');
  }

  getOAuthId(): number | null | undefined {
    throw new Error('Not built yet');
  }

  setOAuthId(_id: number | null | undefined): void {
    throw new Error('Not built yet');
  }

  isOAuth(): boolean {
    throw new Error('Not built yet');
  }

  /** Whether the site was deleted from the device: late answers to it touch nothing. */
  isDeleted(): boolean {
    throw new Error('Not built yet');
  }

  setInfo(_info: CoreSiteInfo): void {
    throw new Error('Not built yet');
  }

  getUserId(): number | undefined {
    throw new Error('Not built yet');
  }

  getSiteHomeId(): number {
    throw new Error('Not built yet');
  }

  getSiteName(): string {
    throw new Error('Not built yet');
  }

  wsAvailable(_method: string, _checkPrefix = true): boolean {
    throw new Error('Not built yet');
  }

  canAccessMyFiles(): boolean {
    throw new Error('Not built yet');
  }

  canDownloadFiles(): boolean {
    throw new Error('Not built yet');
  }

  canUploadFiles(): boolean {
    throw new Error('Not built yet');
  }

  canUseAdvancedFeature(_feature: string, _whenUndefined = true): boolean {
    throw new Error('Not built yet');
  }

  setConfig(_config: CoreSiteConfig | undefined): void {
    throw new Error('Not built yet');
  }

  /** Reads what is stored on the object, never the site. */
  getStoredConfig(): CoreSiteConfig | undefined;
  getStoredConfig(name: string): string | undefined;
  getStoredConfig(_name?: string): CoreSiteConfig | string | undefined {
    throw new Error('Not built yet');
  }

  isFeatureDisabled(_name: string): boolean {
    throw new Error('Not built yet');
  }

  isOfflineDisabled(): boolean {
    throw new Error('Not built yet');
  }

  getLocalSiteConfig<T extends string | number>(_name: string, _defaultValue?: T): Promise<T> {
    throw new Error('Not built yet');
  }

  setLocalSiteConfig(_name: string, _value: string | number): Promise<void> {
    throw new Error('Not built yet');
  }

  deleteSiteConfig(_name: string): Promise<void> {
    throw new Error('Not built yet');
  }

  deleteDB(): Promise<void> {
    throw new Error('Not built yet');
  }

  /** Never fails. */
  deleteFolder(): Promise<void> {
    throw new Error('Not built yet');
  }

  /** Bytes of the site's folder. Never fails. */
  getSpaceUsage(): Promise<number> {
    throw new Error('Not built yet');
  }

  read<T = any>(_method: string, _data?: Record<string, any>, _preSets?: CoreSiteRequestPreSets): Promise<T> {
    throw new Error('Not built yet');
  }

  write<T = any>(
    _method: string,
    _data?: Record<string, any>,
    _preSets?: CoreSiteRequestPreSets,
  ): Promise<T> {
    throw new Error('Not built yet');
  }

  fetchSiteInfo(): Promise<CoreSiteInfo> {
    throw new Error('Not built yet');
  }

  getExpirationDelay(_updateFrequency?: number): number {
    throw new Error('Not built yet');
  }

  invalidateWsCache(): Promise<void> {
    throw new Error('Not built yet');
  }

  invalidateWsCacheForKey(_key: string | undefined): Promise<void> {
    throw new Error('Not built yet');
  }

  invalidateMultipleWsCacheForKey(_keys: string[] | undefined): Promise<void> {
    throw new Error('Not built yet');
  }

  invalidateWsCacheForKeyStartingWith(_prefix: string | undefined): Promise<void> {
    throw new Error('Not built yet');
  }

  /** Asks the server extension how the site wants to be used. Fails with a text for the user. */
  checkLocalMobilePlugin(_retrying?: boolean): Promise<CoreLocalMobileResponse> {
    throw new Error('Not built yet');
  }

  checkIfAppUsesLocalMobile(): boolean {
    throw new Error('Not built yet');
  }

  /** Completes when the extension was installed after the user's token was made, else fails. */
  checkIfLocalMobileInstalledAndNotUsed(): Promise<CoreLocalMobileResponse> {
    throw new Error('Not built yet');
  }

  /** Fails with a `CoreWSAjaxError`. */
  getPublicConfig(): Promise<CoreSitePublicConfig> {
    throw new Error('Not built yet');
  }

  getConfig(name?: undefined, ignoreCache?: boolean): Promise<CoreSiteConfig>;
  getConfig(name: string, ignoreCache?: boolean): Promise<string>;
  getConfig(_name?: string, _ignoreCache?: boolean): Promise<CoreSiteConfig | string> {
    throw new Error('Not built yet');
  }

  invalidateConfig(): Promise<void> {
    throw new Error('Not built yet');
  }

  isVersionGreaterEqualThan(_versions: string | string[]): boolean {
    throw new Error('Not built yet');
  }

  /** An address that logs the user in and goes on to `url`, or `url` itself. Never fails. */
  getAutoLoginUrl(_url: string, _showModal = true): Promise<string> {
    throw new Error('Not built yet');
  }

  openInBrowserWithAutoLogin(_url: string, _alertMessage?: string): Promise<any> {
    throw new Error('Not built yet');
  }

  openInBrowserWithAutoLoginIfSameSite(_url: string, _alertMessage?: string): Promise<any> {
    throw new Error('Not built yet');
  }

  openInAppWithAutoLogin(_url: string, _options?: any, _alertMessage?: string): Promise<any> {
    throw new Error('Not built yet');
  }

  openInAppWithAutoLoginIfSameSite(_url: string, _options?: any, _alertMessage?: string): Promise<any> {
    throw new Error('Not built yet');
  }

  openWithAutoLogin(_inApp: boolean, _url: string, _options?: any, _alertMessage?: string): Promise<any> {
    throw new Error('Not built yet');
  }

  openWithAutoLoginIfSameSite(
    _inApp: boolean,
    _url: string,
    _options?: any,
    _alertMessage?: string,
  ): Promise<any> {
    throw new Error('Not built yet');
  }

  containsUrl(_url: string | undefined): boolean {
    throw new Error('Not built yet');
  }

  createSiteUrl(_path: string, _params?: Record<string, any>, _anchor?: string): string {
    throw new Error('Not built yet');
  }

  getDocsUrl(_page?: string): Promise<string> {
    throw new Error('Not built yet');
  }

  /** Whether the site's files open with the user's access key. Never fails. */
  checkTokenPluginFile(_url: string): Promise<boolean> {
    throw new Error('Not built yet');
  }

  /** The address of a file, completed with the user's credentials when it is the site's own. */
  fixPluginfileURL(_url: string): string {
    throw new Error('Not built yet');
  }

  checkAndFixPluginfileURL(_url: string): Promise<string> {
    throw new Error('Not built yet');
  }

  uploadFile(
    _filePath: string,
    _options: CoreWSUploadOptions,
    _onProgress?: (progress: CoreTransferProgress) => void,
  ): Promise<CoreUploadAnswer> {
    throw new Error('Not built yet');
  }
}
