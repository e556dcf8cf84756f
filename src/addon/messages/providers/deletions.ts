import type { CoreSite } from '@classes/site';
import { AddonMessagesPlace, tellMessagesEvent } from '../events';
import { AddonMessagesStatusAnswer, DELETE_MESSAGE, DELETE_MESSAGE_FOR_ALL } from '../site-functions';
import { AddonMessagesDiscussions } from './discussions';

/** Stands for the refusal of a site that can't do something at all. */
export const IMPOSSIBLE = { errorcode: 'unavailable' };

/** Deletes messages that the site has, and what is stored of their places. */
export abstract class AddonMessagesDeletions extends AddonMessagesDiscussions {
  /**
   * Deletes a message for one user.
   *
   * @param read Whether it has been read, as 0 or 1, for sites that keep the two apart.
   * @param userId The user for whom it is deleted.
   * @param place Where it stands.
   */
  deleteMessageOnline(
    id: number,
    read?: number,
    userId?: number,
    place?: AddonMessagesPlace,
    siteId?: string,
  ): Promise<void> {
    return this.requestDeletion(
      DELETE_MESSAGE,
      { messageid: id, ...(read !== undefined && { read }) },
      userId,
      place,
      siteId,
    );
  }

  /**
   * Deletes a message for everybody.
   *
   * @param userId Who deletes it.
   * @param place Where it stands.
   */
  deleteMessageForAllOnline(
    id: number,
    userId?: number,
    place?: AddonMessagesPlace,
    siteId?: string,
  ): Promise<void> {
    return this.requestDeletion(DELETE_MESSAGE_FOR_ALL, { messageid: id }, userId, place, siteId);
  }

  /** Something was deleted there: it doesn't come back from what is stored. Never fails. */
  protected async forgetDeleted(
    { conversationId, userId }: AddonMessagesPlace,
    site: CoreSite,
    ownId = site.getUserId()!,
  ): Promise<void> {
    await Promise.allSettled([
      conversationId &&
        site.deleteWsCacheForKey(this.getCacheKeyForConversationMessages(ownId, conversationId)),
      userId && site.deleteWsCacheForKey(this.getCacheKeyForDiscussion(userId)),
    ]);
  }

  private async requestDeletion(
    name: string,
    params: { messageid: number; read?: number },
    userId: number | undefined,
    place: AddonMessagesPlace = {},
    siteId?: string,
  ): Promise<void> {
    const site = await this.sites.getSite(siteId);
    const { status, warnings } = await site.write<AddonMessagesStatusAnswer>(name, {
      ...params,
      userid: userId ?? site.getUserId(),
    });
    if (!status) {
      throw warnings?.[0] ?? IMPOSSIBLE;
    }
    await this.forgetDeleted(place, site);
    await this.forgetStored(site.getId());
    if (place.conversationId) {
      const data = { conversationIds: [place.conversationId] };
      tellMessagesEvent(this.events, 'updateConversationList', data, site.getId()!);
    }
  }
}
