import { inject } from '@angular/core';
import { CoreEventsProvider } from '@providers/events';
import { CoreUserProvider } from '../providers/user';

/**
 * What a site has said about people, such as whether the user may see their grades. It is asked again when a profile is
 * refreshed, and by the next account. Made in a field of what adds an entry to profiles.
 */
export class CoreProfileAnswers {
  private answers: Record<string, boolean> = {};

  constructor() {
    const events = inject(CoreEventsProvider);
    const forget = (): void => void (this.answers = {});
    events.on(CoreEventsProvider.LOGOUT, forget);
    events.on(CoreUserProvider.PROFILE_REFRESHED, forget);
  }

  /** @param question Tells it from the others. Where it fails, it is asked again the next time. */
  async get(question: string | number, ask: () => Promise<boolean>): Promise<boolean> {
    // A late answer must not get into those of the next account.
    const { answers } = this;

    return (answers[question] ??= await ask());
  }
}
