import { Component, OnInit, inject } from '@angular/core';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreBytesToSizePipe } from '@pipes/bytes-to-size';
import { CoreSiteListEntry, CoreSitesProvider } from '@providers/sites';
import { CoreSettingsStorageItemComponent } from '../../components/storage-item/storage-item';
import { CoreSettingsHelper, CoreSiteSpaceUsage } from '../../providers/helper';

/** The storage that each stored site uses. */
@Component({
  selector: 'page-core-app-settings-space-usage',
  templateUrl: 'space-usage.html',
  imports: [PAGE_PARTS, CoreBytesToSizePipe, CoreSettingsStorageItemComponent],
})
export class CoreSettingsSpaceUsagePage implements OnInit {
  private readonly sitesProvider = inject(CoreSitesProvider);
  private readonly settings = inject(CoreSettingsHelper);

  sites: { entry: CoreSiteListEntry; usage: CoreSiteSpaceUsage }[] = [];
  loaded = false;

  async ngOnInit(): Promise<void> {
    await this.load();
    this.loaded = true;
  }

  get total(): number {
    return this.sites.reduce((sum, { usage }) => sum + (usage.spaceUsage ?? 0), 0);
  }

  async refresh(refresher: IonRefresher): Promise<void> {
    await this.load();
    await refresher.complete();
  }

  async deleteSiteStorage(site: { entry: CoreSiteListEntry; usage: CoreSiteSpaceUsage }): Promise<void> {
    try {
      site.usage = await this.settings.deleteSiteStorage(site.entry.siteName, site.entry.id);
    } catch {
      // The user has cancelled or has already seen a message.
    }
  }

  private async load(): Promise<void> {
    const entries = await this.sitesProvider.getSortedSites().catch(() => []);
    this.sites = await Promise.all(
      entries.map(async entry => ({
        entry,
        usage: await this.sitesProvider
          .getSite(entry.id)
          .then(site => this.settings.getSiteSpaceUsage(site))
          .catch(() => ({ spaceUsage: null, cacheEntries: null })),
      })),
    );
  }
}
