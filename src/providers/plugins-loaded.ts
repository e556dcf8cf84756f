import { DestroyRef, inject } from '@angular/core';
import type { CoreDelegate } from '@classes/delegate';
import { CoreEventsProvider } from './events';
import { CoreSitesProvider } from './sites';

/**
 * Has a screen that is open take what a registry gives once more when the plugins of the site have joined it: they may
 * take longer than the screen. It is called while the screen is made.
 */
export function whenPluginsHaveJoined(registry: CoreDelegate<any>, renew: () => unknown): void {
  const siteId = inject(CoreSitesProvider).getCurrentSiteId();
  const observer = inject(CoreEventsProvider).on(
    CoreEventsProvider.SITE_PLUGINS_LOADED,
    async () => {
      // The registry hears of them at the same time.
      await Promise.resolve();
      await registry.handlersInitPromise;
      renew();
    },
    siteId,
  );
  inject(DestroyRef).onDestroy(() => observer.off());
}
