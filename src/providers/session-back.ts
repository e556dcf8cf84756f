import { DestroyRef, inject } from '@angular/core';
import { CoreEventsProvider } from './events';
import { CoreSitesProvider } from './sites';

/**
 * Loads a screen again each time that its user has got back into the site. It is called while the screen is made. What is
 * typed there has to stay.
 */
export function reloadWhenSessionIsBack(reload: () => unknown): void {
  const siteId = inject(CoreSitesProvider).getCurrentSiteId();
  const observer = inject(CoreEventsProvider).on(
    CoreEventsProvider.SESSION_BACK,
    () => void reload(),
    siteId,
  );
  inject(DestroyRef).onDestroy(() => observer.off());
}
