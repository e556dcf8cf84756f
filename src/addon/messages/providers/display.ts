import type { AddonMessagesConversation } from '../records';
import { CONVERSATION_TYPES } from '../site-functions';

/**
 * Adds the fields for display to a conversation.
 *
 * @param userId The user who sees it.
 */
export function formatConversation<T extends AddonMessagesConversation>(conversation: T, userId: number): T {
  const last = conversation.messages?.at(-1);
  conversation.lastmessage = last?.text ?? null;
  conversation.lastmessagedate = last?.timecreated ?? null;
  conversation.sentfromcurrentuser = last ? last.useridfrom === userId : null;

  const { type } = conversation;
  const isIndividual = type === CONVERSATION_TYPES.individual;
  const member =
    type === CONVERSATION_TYPES.group
      ? undefined
      : conversation.members?.find(({ id }) => (id === userId) !== isIndividual);
  if (member) {
    conversation.name ||= member.fullname;
    conversation.imageurl ||= member.profileimageurl;
    conversation.userid = member.id;
    conversation.showonlinestatus = member.showonlinestatus;
    conversation.isonline = member.isonline;
    conversation.isblocked = member.isblocked;
    conversation.otherUser = member;
  }

  return conversation;
}

/** Sorts by the time of the last message, the newest first. */
export function sortConversations<T extends AddonMessagesConversation>(conversations: T[]): T[] {
  return conversations.sort(
    (a, b) => Number(b.lastmessagedate ?? 0) - Number(a.lastmessagedate ?? 0) || (b.id ?? 0) - (a.id ?? 0),
  );
}

interface Sortable {
  id?: number | null;
  /** All items must use the same unit. */
  timecreated: number | string;
  pending?: boolean;
}

/** Sorts messages by time. Unsent messages come last. */
export function sortMessages<T extends Sortable>(messages: T[]): T[] {
  return messages.sort(
    (a, b) =>
      Number(!!a.pending) - Number(!!b.pending) ||
      parseInt(String(a.timecreated), 10) - parseInt(String(b.timecreated), 10) ||
      // Messages without an id come last.
      (a.id || Number.MAX_SAFE_INTEGER) - (b.id || Number.MAX_SAFE_INTEGER),
  );
}
