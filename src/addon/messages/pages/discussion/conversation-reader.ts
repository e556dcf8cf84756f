import type { CoreSiteRequestPreSets } from '@classes/site';
import { isWebServiceError } from '@providers/utils/utils/errors';
import type { AddonMessagesPlace } from '../../events';
import type { AddonMessagesProvider } from '../../providers/messages';
import type {
  AddonMessagesConversation,
  AddonMessagesConversationMember,
  AddonMessagesSiteConversation,
} from '../../records';
import { CONVERSATION_TYPES } from '../../site-functions';

/** The participants of a conversation. */
export interface AddonMessagesReadConversation {
  /** Undefined if the two users have no conversation yet. */
  conversation?: AddonMessagesConversation;
  /**
   * The relation to the other user. Undefined in groups, in a conversation with oneself, and if it couldn't be loaded.
   */
  otherMember?: AddonMessagesConversationMember;
}

/** Loads a conversation, on sites that have them. */
export class AddonMessagesConversationReader {
  constructor(
    private readonly provider: AddonMessagesProvider,
    private readonly siteId: string,
    private readonly currentUserId: number,
  ) {}

  async read(
    place: AddonMessagesPlace,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonMessagesReadConversation> {
    try {
      const conversation = await this.readFromSite(place, preSets);
      if (!conversation && place.userId !== this.currentUserId) {
        return { otherMember: await this.provider.getMemberInfo(place.userId!, this.siteId, preSets) };
      }
      const isWithOther = conversation?.type === CONVERSATION_TYPES.individual;
      let otherMember = isWithOther ? conversation.otherUser : undefined;
      if (otherMember && typeof otherMember.canmessage !== 'boolean') {
        // Some sites don't say with the conversation whether the user may write to the other one.
        otherMember = await this.provider
          .getMemberInfo(otherMember.id, this.siteId, preSets)
          .catch(() => undefined);
      }

      return { conversation, otherMember };
    } catch (error: any) {
      const conversation = isWebServiceError(error) ? undefined : await this.findInLists(place);
      // A user can write to another one although the site has no function that finds their conversation.
      if (!conversation && (place.conversationId || !error?.lacksFunction)) {
        throw error;
      }

      return { conversation };
    }
  }

  private readFromSite(
    { conversationId, userId }: AddonMessagesPlace,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonMessagesSiteConversation | undefined> {
    if (conversationId) {
      return this.provider.getConversation(conversationId, this.siteId, undefined, preSets);
    }

    return userId === this.currentUserId
      ? this.provider.getSelfConversation(this.siteId, undefined, preSets)
      : this.provider.getConversationBetweenUsers(userId!, this.siteId, undefined, preSets);
  }

  /** The lists also contain conversations that were never opened on this device. */
  private async findInLists({
    conversationId,
    userId,
  }: AddonMessagesPlace): Promise<AddonMessagesConversation | undefined> {
    const filters = [
      [undefined, true],
      [CONVERSATION_TYPES.group, false],
      [CONVERSATION_TYPES.individual, false],
    ] as const;
    const lists = await Promise.allSettled(
      filters.map(([type, isFavourite]) =>
        this.provider.getConversations(type, isFavourite, 0, this.siteId, undefined, true),
      ),
    );

    return lists
      .flatMap(list => (list.status === 'fulfilled' ? list.value.conversations : []))
      .find(({ id, userid }) => (conversationId ? id === conversationId : userid === userId));
  }
}
