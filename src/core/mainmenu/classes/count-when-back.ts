import { inject } from '@angular/core';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { RECENT, whenBack } from '@providers/others-news';
import { CoreSitesProvider } from '@providers/sites';

/**
 * Calls `count` each time the user returns to the app, or the current site can be reached again, to update the number on
 * a menu entry. Call it in the constructor of the handler. Returns a function for the periodic run, which often starts at
 * the same moment: it does nothing if the number is recent.
 */
export function countWhenBack(count: () => unknown): () => void {
  const app = inject(CoreAppProvider);
  const events = inject(CoreEventsProvider);
  const sites = inject(CoreSitesProvider);
  let countedAt = 0;
  const countAgain = (isConnected = false): void => {
    if (app.isOnline() && (isConnected || Date.now() - countedAt >= RECENT)) {
      countedAt = Date.now();
      void count();
    }
  };
  whenBack(countAgain);
  for (const name of [CoreEventsProvider.SESSION_BACK, CoreEventsProvider.LATE_ANSWERS]) {
    events.on(name, ({ siteId }: { siteId: string }) => void (sites.isCurrentSite(siteId) && count()));
  }

  return () => countAgain();
}
