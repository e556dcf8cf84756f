import { DestroyRef, inject } from '@angular/core';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

/** Work has been stored, sent, refused or discarded. */
export const CORE_WORK_CHANGED = 'core_waiting_work_changed';

export interface CoreWorkChangedData {
  table: string;
  /** Columns of the work with their values. What is left out stands for all. */
  place: object;
  /** The screen that has asked for it. */
  asker?: object;
}

/**
 * Loads a screen again each time that somebody else has changed work that it shows. It is called while the screen is made,
 * and the screen names itself as the asker where it changes some.
 *
 * @param place What it shows of the tables, as columns with their values.
 */
export function reloadWhenWorkChanges(
  screen: object,
  tables: readonly string[],
  place: object,
  reload: () => unknown,
): void {
  const observer = inject(CoreEventsProvider).on<CoreWorkChangedData>(
    CORE_WORK_CHANGED,
    change => {
      if (change.asker !== screen && tables.includes(change.table) && areTogether(change.place, place)) {
        void reload();
      }
    },
    inject(CoreSitesProvider).getCurrentSiteId(),
  );
  inject(DestroyRef).onDestroy(() => observer.off());
}

function areTogether(a: object, b: object): boolean {
  const values = new Map<string, unknown>(Object.entries(a));

  return Object.entries(b).every(([name, value]) => !values.has(name) || values.get(name) === value);
}
