import { inject } from '@angular/core';
import { CoreAppProvider } from '@providers/app';
import {
  canUseTokenPluginFile,
  completeFileAddress,
  fixPluginfileURL,
} from '@providers/utils/url/file-address';
import { addressBelongsToSite, mayReceiveCredentials } from '@providers/utils/url/ownership';
import { CoreWSProvider } from '@providers/ws';
import type { CoreSite } from '../site';

/** Adds the user's credentials to the addresses of a site's files. */
export class CoreSiteFileAccess {
  private readonly app = inject(CoreAppProvider);
  private readonly ws = inject(CoreWSProvider);

  /** Whether files open with the user's access key. `undefined` until that was checked. */
  private tokenPluginFileWorks?: boolean;
  private tokenPluginFileWorksPromise?: Promise<boolean>;

  constructor(private readonly site: CoreSite) {}

  async checkTokenPluginFile(address: string): Promise<boolean> {
    const url = completeFileAddress(address, this.site.siteUrl);
    if (!canUseTokenPluginFile(url, this.getRootUrl(url), this.site.infos?.userprivateaccesskey)) {
      return false;
    }
    if (!this.tokenPluginFileWorksPromise && !this.app.isOnline()) {
      return true;
    }

    return (this.tokenPluginFileWorksPromise ??= this.askSite(url));
  }

  fixPluginfileURL(address: string): string {
    const url = completeFileAddress(address, this.site.siteUrl);
    const accessKey = this.tokenPluginFileWorks === false ? undefined : this.site.infos?.userprivateaccesskey;

    return fixPluginfileURL(url, this.site.token, this.getRootUrl(url), accessKey);
  }

  private async askSite(url: string): Promise<boolean> {
    this.tokenPluginFileWorks = await this.ws.performHead(this.fixPluginfileURL(url)).then(
      ({ ok }) => ok,
      () => false,
    );

    return this.tokenPluginFileWorks;
  }

  /** Addresses of files may begin with the address that the site reports, instead of the one that the app uses. */
  private getRootUrl(url: string): string {
    const { siteUrl, infos } = this.site;
    const isReached = addressBelongsToSite(url, siteUrl);

    return !isReached && infos && mayReceiveCredentials(infos.siteurl, this.site.getRootUrls())
      ? infos.siteurl
      : siteUrl;
  }
}
