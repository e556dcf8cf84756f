import { DestroyRef, inject } from '@angular/core';
import { CoreEventsProvider } from './events';
import { CoreSitesProvider } from './sites';

/**
 * Loads a screen again each time that its user has got back into the site, and when a slow site has answered after older
 * answers were shown. It is called while the screen is made. What is typed there has to stay.
 */
export function reloadWhenSessionIsBack(reload: () => unknown): void {
  const siteId = inject(CoreSitesProvider).getCurrentSiteId();
  const events = inject(CoreEventsProvider);
  const observers = [CoreEventsProvider.SESSION_BACK, CoreEventsProvider.LATE_ANSWERS].map(name =>
    events.on(name, () => void reload(), siteId),
  );
  inject(DestroyRef).onDestroy(() => observers.forEach(observer => observer.off()));
}
