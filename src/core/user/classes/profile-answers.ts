import { inject } from '@angular/core';
import { CoreEventsProvider } from '@providers/events';
import { CoreUserProvider } from '../providers/user';

/**
 * Caches a site's answers about users, for example whether their grades may be seen. They are deleted when a profile is
 * refreshed, and when the account changes. Create it in a field of a handler for profile entries.
 */
export class CoreProfileAnswers {
  private answers: Record<string, boolean> = {};

  constructor() {
    const events = inject(CoreEventsProvider);
    const forget = (): void => void (this.answers = {});
    events.on(CoreEventsProvider.LOGOUT, forget);
    events.on(CoreUserProvider.PROFILE_REFRESHED, forget);
  }

  /** @param question Identifies the answer. If the request fails, it is repeated the next time. */
  async get(question: string | number, ask: () => Promise<boolean>): Promise<boolean> {
    // A late answer must not be stored for the next account.
    const { answers } = this;

    return (answers[question] ??= await ask());
  }
}
