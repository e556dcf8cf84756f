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

/** What messaging shows and hands around. Times are Unix seconds, except where it says milliseconds. */

/** A conversation as it is shown. One that waits for its first message has no id, and little else from the site. */
export interface AddonMessagesConversation extends Partial<AddonMessagesConversationData> {
  /** HTML. Null if there are no messages yet. */
  lastmessage?: string | null;
  lastmessagedate?: number | null;
  sentfromcurrentuser?: boolean | null;
  /** Whether the last message waits on the device. */
  lastmessagepending?: boolean;

  // Of the other user, or in a conversation with oneself of the current one. Groups have none of these.
  userid?: number;
  showonlinestatus?: boolean;
  isonline?: boolean | null;
  isblocked?: boolean;
  otherUser?: AddonMessagesConversationMember;
}

/** One that the site knows. */
export type AddonMessagesSiteConversation = AddonMessagesConversation & AddonMessagesConversationData;

export interface AddonMessagesConversationsPage {
  /** The newest first. */
  conversations: AddonMessagesSiteConversation[];
  canLoadMore: boolean;
}

export interface AddonMessagesMessagesPage {
  /** The oldest first. */
  messages: AddonMessagesConversationMessage[];
  /** Those who wrote them. */
  members: AddonMessagesConversationMember[];
  /** Whether there are older ones. */
  canLoadMore: boolean;
}

export interface AddonMessagesMembersPage {
  members: AddonMessagesConversationMember[];
  canLoadMore: boolean;
}

/** How many conversations of each kind there are. */
export interface AddonMessagesConversationCounts {
  favourites: number;
  individual: number;
  group: number;
  self: number;
}

/** What a user has exchanged with another one, on a site without conversations. */
export interface AddonMessagesDiscussion {
  /** The other user, as avatars need it. */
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
    /** Whether it waits on the device. */
    pending?: boolean;
  };
}

/** A message that the user hasn't read. Its times are milliseconds. */
export interface AddonMessagesReceivedMessage extends Omit<AddonMessagesMessageData, 'id'> {
  id?: number;
  read: number;
  /** Missing on sites without conversations. */
  convid?: number;
}

/** A message that waits on the device, as conversations show it. */
export interface AddonMessagesWaitingMessage {
  id: null;
  /** HTML, also `smallmessage`. */
  text: string;
  smallmessage: string;
  useridfrom: number;
  /** Milliseconds. */
  timecreated: number;
  pending: true;
  /** Whether it is on its way from an open screen, which may show it already. */
  sending: boolean;
  /** Where it goes: to a conversation or to a user. */
  conversationid?: number;
  touserid?: number;
}

/** What has become of a new message. */
export type AddonMessagesSendResult =
  | {
      sent: true;
      /** Missing where a synchronisation has been quicker. */
      message?: AddonMessagesSentMessage;
    }
  | { sent: false; message: AddonMessagesWaitingMessage };

/** What the site has made of a new message. */
export interface AddonMessagesSentMessage extends AddonMessagesConversationMessage {
  /** Missing on sites without conversations. */
  conversationid?: number;
}

/** Contacts on a site without conversations. */
export interface AddonMessagesContacts extends AddonMessagesContactsAnswer {
  blocked: AddonMessagesConversationMember[];
}

export interface AddonMessagesUserResult extends AddonMessagesUserFound {
  /** The conversation of the two, where there is one. */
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
