import type { CoreUserProvider } from '@core/user/providers/user';
import { sortConversations } from '../../providers/display';
import type { AddonMessagesAnyOfflineMessage } from '../../providers/offline';
import type { AddonMessagesConversation } from '../../records';
import { CONVERSATION_TYPES } from '../../site-functions';

/** One kind of conversation in the list. */
export class AddonMessagesConversationOption {
  /** The newest first. Missing until it has been loaded. */
  conversations?: AddonMessagesConversation[];
  /** How many there are. Missing until it is known. */
  count?: number;
  /** How many of them have something new. */
  unread = 0;
  /** What the site has listed: `conversations` without those that only wait on the device. */
  fetched: AddonMessagesConversation[] = [];
  /** Answers to older questions come too late. */
  lastFetch = 0;
  expanded = false;
  loading = false;
  canLoadMore = false;
  loadMoreError = false;
}

/** The kinds of conversation. At most one of them is open. */
export class AddonMessagesSections {
  readonly favourites = new AddonMessagesConversationOption();
  readonly group = new AddonMessagesConversationOption();
  readonly individual = new AddonMessagesConversationOption();
  /** In the order in which they are shown. */
  readonly all = [this.favourites, this.group, this.individual];

  constructor(private readonly users: Pick<CoreUserProvider, 'getProfile'>) {}

  /** Opens the one where something new is, or else the first with any conversation. */
  calculateExpandedStatus(): void {
    const { favourites, group, individual } = this;
    favourites.expanded = favourites.count !== 0 && !group.unread && !individual.unread;
    group.expanded = !favourites.expanded && group.count !== 0 && !individual.unread;
    individual.expanded = !favourites.expanded && !group.expanded;
  }

  getExpandedOption(): AddonMessagesConversationOption | undefined {
    return this.all.find(({ expanded }) => expanded);
  }

  /** Finds a conversation in all lists, or in one. Where it has no id yet, the other user names it. */
  findConversation(
    conversationId?: number | string,
    userId?: number | string,
    option?: AddonMessagesConversationOption,
  ): AddonMessagesConversation | undefined {
    if (conversationId) {
      const id = Number(conversationId);

      return (option ? [option] : this.all)
        .flatMap(({ conversations = [] }) => conversations)
        .find(conversation => conversation.id === id);
    }

    return (option ? [option] : [this.favourites, this.individual])
      .flatMap(({ conversations = [] }) => conversations)
      .find(({ userid }) => userid !== undefined && userid === Number(userId));
  }

  getConversationOption({ isfavourite, type }: AddonMessagesConversation): AddonMessagesConversationOption {
    return isfavourite ? this.favourites : type === CONVERSATION_TYPES.group ? this.group : this.individual;
  }

  /** Puts the messages that wait on the device into the list of one kind. */
  async loadOfflineMessages(
    option: AddonMessagesConversationOption,
    messages: AddonMessagesAnyOfflineMessage[],
    siteId?: string,
  ): Promise<void> {
    // One after the other: several may go to the same user.
    for (const message of messages) {
      if (message.touserid === undefined) {
        this.loadConversationMessage(option, message);
      } else if (option === this.individual) {
        await this.loadUserMessage(message, siteId);
      }
    }
    sortConversations(option.conversations ?? []);
  }

  addOfflineConversation(conversation: AddonMessagesConversation): void {
    (this.getConversationOption(conversation).conversations ??= []).unshift(conversation);
  }

  addLastOfflineMessage(
    conversation: AddonMessagesConversation,
    { timecreated, ...message }: AddonMessagesAnyOfflineMessage,
  ): void {
    conversation.lastmessage = message.touserid === undefined ? message.text : message.smallmessage;
    conversation.lastmessagedate = timecreated / 1000;
    conversation.lastmessagepending = true;
    conversation.sentfromcurrentuser = true;
  }

  private loadConversationMessage(
    option: AddonMessagesConversationOption,
    message: AddonMessagesAnyOfflineMessage,
  ): void {
    const conversation = this.findConversation(message.conversationid, undefined, option);
    if (!conversation) {
      const stored = { ...message.conversation, id: message.conversationid };
      if (this.getConversationOption(stored) === option) {
        this.addLastOfflineMessage(stored, message);
        this.addOfflineConversation(stored);
      }
    } else if (!conversation.lastmessagepending || isNewer(message, conversation)) {
      this.addLastOfflineMessage(conversation, message);
    }
  }

  private async loadUserMessage(message: AddonMessagesAnyOfflineMessage, siteId?: string): Promise<void> {
    const { touserid } = message;
    const conversation = this.findConversation(undefined, touserid, this.individual);
    if (conversation) {
      if (isNewer(message, conversation)) {
        this.addLastOfflineMessage(conversation, message);
      }

      return;
    }
    const profile = await this.users.getProfile(touserid!, undefined, true, siteId).catch(() => undefined);
    const created: AddonMessagesConversation = {
      userid: touserid,
      name: profile?.fullname ?? String(touserid),
      imageurl: profile?.profileimageurl ?? '',
      type: CONVERSATION_TYPES.individual,
      otherUser: profile,
    };
    this.addLastOfflineMessage(created, message);
    this.addOfflineConversation(created);
  }
}

/** Whether a waiting message is at least as new as the last one that is shown. */
function isNewer(
  { timecreated }: AddonMessagesAnyOfflineMessage,
  { lastmessagedate }: AddonMessagesConversation,
): boolean {
  return (lastmessagedate ?? 0) <= timecreated / 1000;
}
