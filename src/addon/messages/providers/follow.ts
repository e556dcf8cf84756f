import { DestroyRef, ElementRef, inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { reloadWhenWorkChanges } from '@core/offlinework/classes/work-signal';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { onMessagesEvent } from '../events';
import { isAboutMessages } from '../handlers/push-click-handler';
import { AddonMessagesProvider } from './messages';
import { AddonMessagesOfflineProvider } from './offline';

/** Changes that the app has made, or knows. What was stored before is forgotten by then. */
const KNOWN_CHANGES = ['newMessage', 'readChanged', 'updateConversationList', 'memberInfoChanged'] as const;

/**
 * Loads a list of messaging again each time that something in it may have changed. It is called while the screen is made.
 *
 * @param reload Is told whether others may have written, so that stored answers are outdated. Never runs twice at once.
 * @returns Does it now, for a page that is entered again.
 */
export function followMessages(reload: (isOutdated: boolean) => Promise<unknown>): () => void {
  const events = inject(CoreEventsProvider);
  const siteId = inject(CoreSitesProvider).getCurrentSiteId();
  let isRunning = false;
  let wanted: 'known' | 'outdated' | undefined;
  const ask = async (isOutdated = false): Promise<void> => {
    wanted = isOutdated || wanted === 'outdated' ? 'outdated' : 'known';
    if (isRunning) {
      return;
    }
    isRunning = true;
    while (wanted) {
      const isNow = wanted === 'outdated';
      wanted = undefined;
      // The list stays as it is, and the next change has it try again.
      await reload(isNow).catch(() => undefined);
    }
    isRunning = false;
  };

  let counts = '';
  const observers = [
    ...KNOWN_CHANGES.map(name => onMessagesEvent(events, name, () => void ask(), siteId)),
    onMessagesEvent(
      events,
      'unreadConversationCounts',
      data => {
        const isNews = !!counts && counts !== JSON.stringify(data);
        counts = JSON.stringify(data);
        if (isNews) {
          void ask(true);
        }
      },
      siteId,
    ),
  ];
  // Phones are told by push messages.
  const element: HTMLElement = inject(ElementRef).nativeElement;
  const messages = inject(AddonMessagesProvider);
  const polling = inject(CoreAppProvider).isMobile()
    ? undefined
    : setInterval(() => {
        if (!document.hidden && element.checkVisibility()) {
          messages.refreshUnreadConversationCounts(siteId).catch(() => undefined);
        }
      }, AddonMessagesProvider.POLL_INTERVAL);
  const subscriptions = [
    inject(Platform).resume.subscribe(() => void ask(true)),
    inject(CorePushNotificationsDelegate)
      .on('receive')
      .subscribe(notification => {
        if (notification.site === siteId && isAboutMessages(notification)) {
          void ask(true);
        }
      }),
  ];
  const { MESSAGES_TABLE, CONVERSATION_MESSAGES_TABLE } = AddonMessagesOfflineProvider;
  reloadWhenWorkChanges({}, [MESSAGES_TABLE, CONVERSATION_MESSAGES_TABLE], {}, () => ask());
  reloadWhenSessionIsBack(() => ask(true));
  inject(DestroyRef).onDestroy(() => {
    clearInterval(polling);
    observers.forEach(observer => observer.off());
    subscriptions.forEach(subscription => subscription.unsubscribe());
  });

  return () => void ask(true);
}
