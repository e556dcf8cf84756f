import { inject } from '@angular/core';
import { CoreDeviceNetwork } from '@device/devices/network';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

/**
 * Has what an entry of the menu counts counted anew each time that the current site can be asked again. It is called while the
 * handler is made.
 */
export function countWhenBack(count: () => unknown): void {
  const events = inject(CoreEventsProvider);
  const sites = inject(CoreSitesProvider);
  inject(CoreDeviceNetwork)
    .onConnect()
    .subscribe(() => void count());
  for (const name of [CoreEventsProvider.SESSION_BACK, CoreEventsProvider.LATE_ANSWERS]) {
    events.on(name, ({ siteId }: { siteId: string }) => void (sites.isCurrentSite(siteId) && count()));
  }
}
