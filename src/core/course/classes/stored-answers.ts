import { inject } from '@angular/core';
import { CoreSitesProvider } from '@providers/sites';

/** The base of data services that have many of a site's answers asked anew. Without a site id, it means the current site. */
export abstract class CoreCourseStoredAnswers {
  protected readonly sites = inject(CoreSitesProvider);

  /** @param userId The user of the site when absent. */
  protected async getUserId(siteId?: string, userId?: number): Promise<number> {
    return userId ?? (await this.sites.getSite(siteId)).getUserId()!;
  }

  protected async invalidate(key: string, siteId?: string): Promise<void> {
    await (await this.sites.getSite(siteId)).invalidateWsCacheForKey(key);
  }

  protected async invalidateAll(prefix: string, siteId?: string): Promise<void> {
    await (await this.sites.getSite(siteId)).invalidateWsCacheForKeyStartingWith(prefix);
  }
}
