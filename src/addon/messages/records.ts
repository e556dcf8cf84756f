import type {
  AddonMessagesContactsAnswer,
  AddonMessagesConversationData,
  AddonMessagesConversationMember,
  AddonMessagesConversationMessage,
  AddonMessagesMessageData,
  AddonMessagesMessageFound,
  AddonMessagesPreferencesAnswer,
  AddonMessagesUserFound,
} from './site-functions';

export type {
  AddonMessagesContactRequest,
  AddonMessagesConversationMember,
  AddonMessagesConversationMessage,
  AddonMessagesMessageFound,
  AddonMessagesPreferencesComponent,
  AddonMessagesPreferencesNotification,
  AddonMessagesPreferencesProcessor,
} from './site-functions';

/** The types that messaging uses inside the app. Times are Unix seconds, unless milliseconds are mentioned. */

/** A conversation for display. If its first message is unsent, it has no id, and few fields from the site. */
export interface AddonMessagesConversation extends Partial<AddonMessagesConversationData> {
  /** HTML. Null if there are no messages yet. */
  lastmessage?: string | null;
  lastmessagedate?: number | null;
  sentfromcurrentuser?: boolean | null;
  /** Whether the last message is unsent. */
  lastmessagepending?: boolean;

  // Data of the other user, or of the current one in a conversation with oneself. Missing in groups.
  userid?: number;
  showonlinestatus?: boolean;
  isonline?: boolean | null;
  isblocked?: boolean;
  otherUser?: AddonMessagesConversationMember;
}

/** A conversation that exists on the site. */
export type AddonMessagesSiteConversation = AddonMessagesConversation & AddonMessagesConversationData;

export interface AddonMessagesConversationsPage {
  /** The newest first. */
  conversations: AddonMessagesSiteConversation[];
  canLoadMore: boolean;
}

export interface AddonMessagesMessagesPage {
  /** The oldest first. */
  messages: AddonMessagesConversationMessage[];
  /** The authors of the messages. */
  members: AddonMessagesConversationMember[];
  /** Whether there are older messages. */
  canLoadMore: boolean;
}

export interface AddonMessagesMembersPage {
  members: AddonMessagesConversationMember[];
  canLoadMore: boolean;
}

/** Number of conversations of each type. */
export interface AddonMessagesConversationCounts {
  favourites: number;
  individual: number;
  group: number;
  self: number;
}

/** The discussion with another user, on a site without conversations. */
export interface AddonMessagesDiscussion {
  /** The other user, in the format for avatars. */
  id: number;
  fullname: string;
  profileimageurl?: string;
  showonlinestatus?: boolean;
  unread: boolean;
  /** The last message. */
  message: {
    /** The id of the other user. */
    user: number;
    /** HTML. */
    message: string;
    /** Milliseconds. */
    timecreated: number;
    /** Whether it is unsent. */
    pending?: boolean;
  };
}

/** An unread message. Its times are in milliseconds. */
export interface AddonMessagesReceivedMessage extends Omit<AddonMessagesMessageData, 'id'> {
  id?: number;
  read: number;
  /** Missing on sites without conversations. */
  convid?: number;
}

/** An unsent message, in the format for conversations. */
export interface AddonMessagesWaitingMessage {
  id: null;
  /** HTML, also in `smallmessage`. */
  text: string;
  smallmessage: string;
  useridfrom: number;
  /** Milliseconds. */
  timecreated: number;
  pending: true;
  /** Whether it is being sent from an open page, which may show it already. */
  sending: boolean;
  /** The recipient: a conversation or a user. */
  conversationid?: number;
  touserid?: number;
}

/** The result of sending a new message. */
export type AddonMessagesSendResult =
  | {
      sent: true;
      /** Missing if a synchronisation has already sent it. */
      message?: AddonMessagesSentMessage;
    }
  | { sent: false; message: AddonMessagesWaitingMessage };

/** A new message as returned by the site. */
export interface AddonMessagesSentMessage extends AddonMessagesConversationMessage {
  /** Missing on sites without conversations. */
  conversationid?: number;
}

/** Contacts on a site without conversations. */
export interface AddonMessagesContacts extends AddonMessagesContactsAnswer {
  blocked: AddonMessagesConversationMember[];
}

export interface AddonMessagesUserResult extends AddonMessagesUserFound {
  /** The id of the conversation between the two users, if there is one. */
  conversationid?: number;
}

export interface AddonMessagesUserResults {
  contacts: AddonMessagesUserResult[];
  nonContacts: AddonMessagesUserResult[];
  canLoadMoreContacts: boolean;
  canLoadMoreNonContacts: boolean;
}

export interface AddonMessagesMessageResults {
  messages: AddonMessagesMessageFound[];
  canLoadMore: boolean;
}

export type AddonMessagesPreferences = AddonMessagesPreferencesAnswer['preferences'] &
  Pick<AddonMessagesPreferencesAnswer, 'blocknoncontacts'>;
