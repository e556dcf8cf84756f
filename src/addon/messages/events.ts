import { CoreEventObserver, CoreEventsProvider } from '@providers/events';

/** The events of messaging, each for one site. The comments say what triggers them. */
export const MESSAGES_EVENTS = {
  /** The data service, when a site has taken a message, and the open conversation, when it finds new ones. */
  newMessage: 'addon_messages_new_message_event',
  /** The data service, when messages have been marked as read. */
  readChanged: 'addon_messages_read_changed_event',
  /** Screens that want a conversation opened in the list of conversations. */
  openConversation: 'addon_messages_open_conversation_event',
  /** The lists of sites without conversations. The page around them opens the discussion. */
  splitViewLoad: 'addon_messages_split_view_load_event',
  /** The data service, when conversations have become favourites, been muted or deleted, or the opposite. */
  updateConversationList: 'addon_messages_update_conversation_list_event',
  /** The data service, when the user stands differently towards somebody. */
  memberInfoChanged: 'addon_messages_member_changed_event',
  /** The data service, with every answer to the question. */
  unreadConversationCounts: 'addon_messages_unread_conversation_counts_event',
  /** The data service, with every answer to the question, also one from the device. */
  contactRequestsCount: 'addon_messages_contact_requests_count_event',
} as const;

/** A conversation, or a user: the first message to somebody goes to a user, and so does each on an older site. */
export interface AddonMessagesPlace {
  conversationId?: number;
  userId?: number;
}

export interface AddonMessagesEventData {
  newMessage: AddonMessagesPlace & {
    /** HTML. */
    text: string;
    /** Milliseconds. */
    timecreated: number;
    isFromCurrentUser: boolean;
  };
  readChanged: AddonMessagesPlace;
  openConversation: AddonMessagesPlace & {
    /** The message to scroll to. */
    message?: number;
  };
  splitViewLoad: {
    /** The id of the other user. */
    discussion: number;
    /** Whether it only opens beside the list. */
    onlyWithSplitView: boolean;
    message?: number;
  };
  updateConversationList: {
    conversationIds: number[];
    /** What has changed, with its new value. */
    isfavourite?: boolean;
    ismuted?: boolean;
    isDeleted?: true;
  };
  /** Each is true when it has just happened. */
  memberInfoChanged: {
    userId: number;
    userBlocked?: boolean;
    userUnblocked?: boolean;
    contactRequestCreated?: boolean;
    /** Also where somebody becomes a contact without being asked. */
    contactRequestConfirmed?: boolean;
    contactRequestDeclined?: boolean;
    contactRemoved?: boolean;
  };
  unreadConversationCounts: AddonMessagesUnreadCounts;
  contactRequestsCount: { count: number };
}

/** How many conversations of each kind have unread messages. */
export interface AddonMessagesUnreadCounts {
  favourites: number;
  individual: number;
  group: number;
  self: number;
  /** Whether there are more than were counted. */
  orMore: boolean;
}

type EventName = keyof AddonMessagesEventData;

/** @param siteId Without it, every site counts. */
export function onMessagesEvent<Name extends EventName>(
  events: CoreEventsProvider,
  name: Name,
  listener: (data: AddonMessagesEventData[Name] & { siteId: string }) => void,
  siteId?: string,
): CoreEventObserver {
  return events.on(MESSAGES_EVENTS[name], listener, siteId);
}

export function tellMessagesEvent<Name extends EventName>(
  events: CoreEventsProvider,
  name: Name,
  data: AddonMessagesEventData[Name],
  siteId: string,
): void {
  events.trigger(MESSAGES_EVENTS[name], data, siteId);
}
