import { inject } from '@angular/core';
import { CoreSite, CoreSiteRequestPreSets } from '@classes/site';
import { FRESH, getCachePreSets } from '@classes/site/presets';
import { CoreEventsProvider } from '@providers/events';
import { AddonMessagesUnreadCounts, tellMessagesEvent } from '../events';
import type {
  AddonMessagesDiscussion,
  AddonMessagesMessagesPage,
  AddonMessagesReceivedMessage,
} from '../records';
import {
  AddonMessagesCountsAnswer,
  AddonMessagesGetMessagesAnswer,
  AddonMessagesGetMessagesParams,
  AddonMessagesMessageData,
  COUNT_UNREAD_CONVERSATIONS,
  COUNT_UNREAD_DISCUSSIONS,
  GET_MESSAGES,
} from '../site-functions';
import { AddonMessagesConversations, LIMIT_MESSAGES, ROOT_CACHE_KEY, toCounts } from './conversations';
import { sortMessages } from './display';
import { AddonMessagesOfflineProvider } from './offline';

/** Used instead of a user id in a request for messages from or to any user. */
const ANYBODY = 0;
/** Maximum number of messages with one user that are read to find another user's message behind them. */
const MOST_OF_ONE = 1000;

type Direction = Pick<AddonMessagesGetMessagesParams, 'useridto' | 'useridfrom' | 'read'>;

/**
 * Loads the discussions on sites without conversations, and the number of unread messages on any site. The site id
 * defaults to the current site.
 */
export abstract class AddonMessagesDiscussions extends AddonMessagesConversations {
  protected readonly events = inject(CoreEventsProvider);
  protected readonly offline = inject(AddonMessagesOfflineProvider);

  /** The last message with each user, the newest first. Includes unsent messages. */
  async getDiscussions(
    siteId?: string,
    preSets?: CoreSiteRequestPreSets,
  ): Promise<AddonMessagesDiscussion[]> {
    const site = await this.sites.getSite(siteId);
    const lists = await Promise.all(
      getDirections(site.getUserId()!, ANYBODY).map(direction =>
        this.readForAll(direction, site, { cacheKey: this.getCacheKeyForDiscussions(), ...preSets }),
      ),
    );
    const messages = sortMessages(lists.flat()).reverse();
    const discussions = new Map<number, AddonMessagesDiscussion>();
    for (const message of messages) {
      const discussion = toDiscussion(message, site.getUserId()!);
      const newest = discussions.get(discussion.id) ?? discussion;
      newest.unread ||= discussion.unread;
      discussions.set(discussion.id, newest);
    }
    for (const { touserid, smallmessage, timecreated } of await this.offline.getMessagesToUsers(
      site.getId(),
    )) {
      const message = { user: touserid, message: smallmessage, timecreated, pending: true };
      const known = discussions.get(touserid);
      discussions.set(touserid, { id: touserid, fullname: '', unread: false, ...known, message });
    }
    await Promise.all(
      Array.from(discussions.values(), async discussion => {
        const profile = await this.users
          .getProfile(discussion.id, undefined, true, site.getId())
          .catch(() => undefined);
        discussion.profileimageurl = profile?.profileimageurl;
        discussion.fullname ||= profile?.fullname ?? String(discussion.id);
      }),
    );

    return [...discussions.values()].sort((a, b) => b.message.timecreated - a.message.timecreated);
  }

  /**
   * The messages between the user and another one.
   *
   * @param limitFrom Number of newest messages to skip.
   */
  async getDiscussion(
    userId: number,
    limitFrom = 0,
    siteId?: string,
    preSets?: CoreSiteRequestPreSets,
  ): Promise<AddonMessagesMessagesPage> {
    const site = await this.sites.getSite(siteId);
    const { messages, hasMore } = await this.readExchange(userId, limitFrom + LIMIT_MESSAGES, site, {
      cacheKey: this.getCacheKeyForDiscussion(userId),
      ...preSets,
    });

    return { messages: sortMessages(messages.slice(limitFrom)), members: [], canLoadMore: hasMore };
  }

  /**
   * Messages by other users that the user hasn't read.
   *
   * @param _toDisplay Whether they will be shown. This makes no difference for sites.
   */
  async getUnreadReceivedMessages(
    _toDisplay = true,
    forceCache = false,
    ignoreCache = false,
    siteId?: string,
  ): Promise<{ messages: AddonMessagesReceivedMessage[] }> {
    const site = await this.sites.getSite(siteId);
    const messages = await this.readUnread(site, LIMIT_MESSAGES, getCachePreSets(forceCache, ignoreCache));

    return {
      messages: messages.map(message => ({
        ...message,
        read: 0,
        timecreated: message.timecreated * 1000,
        timeread: message.timeread * 1000,
      })),
    };
  }

  /** The ids of all unread messages from a user to the current one. */
  async getUnreadIdsFrom(userId: number, siteId?: string): Promise<number[]> {
    const site = await this.sites.getSite(siteId);
    const direction = { useridto: site.getUserId()!, useridfrom: userId, read: false };
    const messages = await this.readForAll(direction, site, { ...FRESH, saveToCache: false });

    return [...new Set(messages.map(({ id }) => id))];
  }

  /** The number of users with unread messages, on a site that can count them. */
  async getUnreadConversationsCount(siteId?: string): Promise<number> {
    const site = await this.sites.getSite(siteId);

    return site.read(
      COUNT_UNREAD_DISCUSSIONS,
      { useridto: site.getUserId() },
      { cacheKey: this.getCacheKeyForMessageCount(site.getUserId()!), typeExpected: 'number' },
    );
  }

  /** Also triggers an event, so that the shown numbers are updated. */
  async getUnreadConversationCounts(siteId?: string): Promise<AddonMessagesUnreadCounts> {
    const site = await this.sites.getSite(siteId);
    const counts = await this.countUnread(site);
    tellMessagesEvent(this.events, 'unreadConversationCounts', { ...counts }, site.getId()!);

    return counts;
  }

  /** Reloads the counts, and triggers an event, so that the shown numbers are updated. */
  async refreshUnreadConversationCounts(
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<AddonMessagesUnreadCounts> {
    await this.invalidateUnreadConversationCounts(siteId);

    return this.getUnreadConversationCounts(siteId);
  }

  async invalidateUnreadConversationCounts(siteId?: string): Promise<void> {
    await this.invalidateKey(() => this.getCacheKeyForUnreadConversationCounts(), siteId);
    await this.invalidateKey(own => this.getCacheKeyForMessageCount(own), siteId);
  }

  async invalidateDiscussionsCache(siteId?: string): Promise<void> {
    await this.invalidateKey(() => this.getCacheKeyForDiscussions(), siteId);
  }

  async invalidateDiscussionCache(userId: number, siteId?: string): Promise<void> {
    await this.invalidateKey(() => this.getCacheKeyForDiscussion(userId), siteId);
  }

  getCacheKeyForUnreadConversationCounts(): string {
    return `${ROOT_CACHE_KEY}unreadConversationCounts`;
  }

  getCacheKeyForMessageCount(userId: number): string {
    return `${ROOT_CACHE_KEY}count:${userId}`;
  }

  getCacheKeyForDiscussions(): string {
    return `${ROOT_CACHE_KEY}discussions`;
  }

  /** @param userId The id of the other user. */
  getCacheKeyForDiscussion(userId: number): string {
    return `${ROOT_CACHE_KEY}discussion:${userId}`;
  }

  private async countUnread(site: CoreSite): Promise<AddonMessagesUnreadCounts> {
    if (site.wsAvailable(COUNT_UNREAD_CONVERSATIONS)) {
      const answer = await site.read<AddonMessagesCountsAnswer>(
        COUNT_UNREAD_CONVERSATIONS,
        { userid: site.getUserId() },
        { cacheKey: this.getCacheKeyForUnreadConversationCounts() },
      );

      return { ...toCounts(answer), orMore: false };
    }
    const nobody = { favourites: 0, group: 0, self: 0, orMore: false };
    if (site.wsAvailable(COUNT_UNREAD_DISCUSSIONS)) {
      return { ...nobody, individual: await this.getUnreadConversationsCount(site.getId()) };
    }
    const messages = await this.readUnread(site, LIMIT_MESSAGES + 1, {
      cacheKey: this.getCacheKeyForUnreadConversationCounts(),
    });

    return {
      ...nobody,
      individual: new Set(messages.map(({ useridfrom }) => useridfrom)).size,
      orMore: messages.length > LIMIT_MESSAGES,
    };
  }

  /** The newest messages between the current user and another one, the newest first. */
  private async readExchange(
    userId: number,
    limit: number,
    site: CoreSite,
    preSets: CoreSiteRequestPreSets,
  ): Promise<{ messages: AddonMessagesMessageData[]; hasMore: boolean }> {
    // All of the newest messages may be in the same list.
    const lists = await Promise.all(
      getDirections(site.getUserId()!, userId).map(direction =>
        this.readMessages({ ...direction, limitnum: limit + 1 }, site, preSets),
      ),
    );
    const messages = sortMessages(lists.flat()).reverse();

    return { messages: messages.slice(0, limit), hasMore: messages.length > limit };
  }

  /**
   * Loads one list of the messages with all users, page by page, until it contains more than a long discussion with a
   * single one. Continues until all unread messages are loaded, so that no author is missing. If a later page fails, the
   * messages loaded so far are returned.
   */
  private async readForAll(
    direction: Direction,
    site: CoreSite,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonMessagesMessageData[]> {
    const mustBeWhole = !direction.read && direction.useridto !== ANYBODY;
    const messages: AddonMessagesMessageData[] = [];
    for (let limitnum = LIMIT_MESSAGES; ; limitnum *= 4) {
      const page = await this.readMessages(
        { ...direction, limitfrom: messages.length, limitnum },
        site,
        preSets,
      ).catch(error => {
        if (!messages.length) {
          throw error;
        }

        return [];
      });
      messages.push(...page);
      const hasSeveral = messages.some(
        ({ useridfrom, useridto }) =>
          useridfrom !== messages[0].useridfrom || useridto !== messages[0].useridto,
      );
      if (page.length < limitnum || (!mustBeWhole && (hasSeveral || messages.length > MOST_OF_ONE))) {
        return messages;
      }
    }
  }

  private readUnread(
    site: CoreSite,
    limitnum: number,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonMessagesMessageData[]> {
    return this.readMessages(
      { useridto: site.getUserId()!, useridfrom: ANYBODY, read: false, limitnum },
      site,
      preSets,
    );
  }

  private async readMessages(
    which: Direction & Pick<AddonMessagesGetMessagesParams, 'limitnum'> & { limitfrom?: number },
    site: CoreSite,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonMessagesMessageData[]> {
    const params: AddonMessagesGetMessagesParams = {
      limitfrom: 0,
      ...which,
      type: 'conversations',
      newestfirst: true,
    };

    return (await site.read<AddonMessagesGetMessagesAnswer>(GET_MESSAGES, params, preSets)).messages;
  }
}

/** Sites store read and unread messages separately. */
function getDirections(ownId: number, userId: number): Direction[] {
  return [false, true].flatMap(read => [
    { useridto: ownId, useridfrom: userId, read },
    { useridto: userId, useridfrom: ownId, read },
  ]);
}

function toDiscussion(message: AddonMessagesMessageData, userId: number): AddonMessagesDiscussion {
  const { text, timecreated, timeread, useridfrom, useridto, userfromfullname, usertofullname } = message;
  const isOwn = useridfrom === userId;
  const id = isOwn ? useridto : useridfrom;

  return {
    id,
    fullname: isOwn ? usertofullname : userfromfullname,
    unread: !isOwn && !timeread,
    message: { user: id, message: text, timecreated: timecreated * 1000 },
  };
}
