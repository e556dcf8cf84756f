import { inject } from '@angular/core';
import type { CoreSite } from '@classes/site';
import { CoreSitesProvider } from '@providers/sites';
import {
  COUNT_UNREAD_DISCUSSIONS,
  GET_CONVERSATIONS,
  GET_MESSAGE_PREFERENCES,
  MARK_ALL_READ,
  MUTE_CONVERSATIONS,
  SEARCH_MESSAGES,
} from '../site-functions';

/** What a site can do with messages. Those without a site id tell it of the current site. */
export abstract class AddonMessagesAbilities {
  protected readonly sites = inject(CoreSitesProvider);

  /** Whether the site has messages at all. */
  async isPluginEnabled(siteId?: string): Promise<boolean> {
    return (await this.sites.getSite(siteId)).canUseAdvancedFeature('messaging');
  }

  /** Fails with nothing where the site has no messages. */
  async isMessagingEnabledForSite(siteId?: string): Promise<void> {
    if (!(await this.isPluginEnabled(siteId))) {
      throw undefined;
    }
  }

  /** Whether there are conversations: of two people, of groups, and of users with themselves. Older sites only have users. */
  isGroupMessagingEnabled(): boolean {
    return this.sites.wsAvailableInCurrentSite(GET_CONVERSATIONS);
  }

  isGroupMessagingEnabledInSite(siteId?: string): Promise<boolean> {
    return this.canSite(GET_CONVERSATIONS, siteId);
  }

  isMuteConversationEnabled(site: CoreSite | undefined = this.sites.getCurrentSite()): boolean {
    return !!site?.wsAvailable(MUTE_CONVERSATIONS);
  }

  isMuteConversationEnabledInSite(siteId?: string): Promise<boolean> {
    return this.canSite(MUTE_CONVERSATIONS, siteId);
  }

  isMessageCountEnabled(): boolean {
    return this.sites.wsAvailableInCurrentSite(COUNT_UNREAD_DISCUSSIONS);
  }

  isMarkAllMessagesReadEnabled(): boolean {
    return this.sites.wsAvailableInCurrentSite(MARK_ALL_READ);
  }

  isSearchMessagesEnabled(): boolean {
    return this.sites.wsAvailableInCurrentSite(SEARCH_MESSAGES);
  }

  isMessagePreferencesEnabled(): boolean {
    return this.sites.wsAvailableInCurrentSite(GET_MESSAGE_PREFERENCES);
  }

  private async canSite(name: string, siteId?: string): Promise<boolean> {
    const site = await this.sites.getSite(siteId).catch(() => undefined);

    return !!site?.wsAvailable(name);
  }
}
