import type { CoreSiteRequestPreSets } from '@classes/site';

/** How a caller wants to read data. */
export enum CoreSitesReadingStrategy {
  /** Only stored answers of any age. */
  OnlyCache,
  /** Stored answers of any age, or else the site's. */
  PreferCache,
  /** The usual rules. */
  PreferNetwork,
}

/** The request options for a reading strategy. */
export function getReadingStrategyPreSets(strategy?: CoreSitesReadingStrategy): CoreSiteRequestPreSets {
  switch (strategy) {
    case CoreSitesReadingStrategy.PreferCache:
      return { omitExpires: true };
    case CoreSitesReadingStrategy.OnlyCache:
      return { omitExpires: true, forceOffline: true };
    default:
      return {};
  }
}
