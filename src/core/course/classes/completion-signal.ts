import { DestroyRef, inject } from '@angular/core';
import { reloadWhenWorkChanges } from '@core/offlinework/classes/work-signal';
import { CoreEventsProvider } from '@providers/events';
import { CoreCourseOfflineProvider } from '../providers/offline';

/**
 * Loads a screen that lists activities again whenever one of its course has been completed somewhere else: ticked off by
 * hand, or by the site when it was viewed. Other activities may depend on that. It is called while the screen is made.
 */
export function reloadWhenCompletionChanges(screen: object, courseId: number, reload: () => unknown): void {
  const tables = [CoreCourseOfflineProvider.MANUAL_COMPLETION_TABLE];
  reloadWhenWorkChanges(screen, tables, { courseid: courseId }, reload);
  const observer = inject(CoreEventsProvider).on<{ courseId: number }>(
    CoreEventsProvider.COMPLETION_MODULE_VIEWED,
    ({ courseId: id }) => {
      if (id === courseId) {
        void reload();
      }
    },
  );
  inject(DestroyRef).onDestroy(() => observer.off());
}
