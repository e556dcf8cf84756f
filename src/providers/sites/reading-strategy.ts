import type { CoreSiteRequestPreSets } from '@classes/site';

/** How a caller wants data to be read. */
export enum CoreSitesReadingStrategy {
  /** Stored answers of any age, never the network. */
  OnlyCache,
  /** Stored answers of any age before the network. */
  PreferCache,
  /** The usual rules. */
  PreferNetwork,
}

/** The options of a request that reads in this way. */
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
