import { inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { CoreDeviceNetwork } from '@device/devices/network';
import { CoreEventsProvider } from '@providers/events';
import { RECENT } from '@providers/others-news';
import { CoreSitesProvider } from '@providers/sites';

/**
 * Calls `count` each time the user returns to the app, or the current site can be reached again, to update the number on
 * a menu entry. Call it in the constructor of the handler.
 */
export function countWhenBack(count: () => unknown): void {
  const events = inject(CoreEventsProvider);
  const sites = inject(CoreSitesProvider);
  let countedAt = 0;
  inject(Platform).resume.subscribe(() => {
    if (Date.now() - countedAt >= RECENT) {
      countedAt = Date.now();
      void count();
    }
  });
  inject(CoreDeviceNetwork)
    .onConnect()
    .subscribe(() => void count());
  for (const name of [CoreEventsProvider.SESSION_BACK, CoreEventsProvider.LATE_ANSWERS]) {
    events.on(name, ({ siteId }: { siteId: string }) => void (sites.isCurrentSite(siteId) && count()));
  }
}
