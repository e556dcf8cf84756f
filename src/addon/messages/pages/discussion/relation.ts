import type { AddonMessagesConversationMember } from '../../records';

/** The footer of a conversation: the field for a message, or the reason why there is none. */
export type AddonMessagesFooterType =
  'message' | 'blocked' | 'requestReceived' | 'requestSent' | 'requiresContact' | 'unable';

/** The relation to the other user in a conversation of two. Undefined in groups and on older sites. */
export class AddonMessagesRelation {
  otherMember?: AddonMessagesConversationMember;

  constructor(private readonly currentUserId: number) {}

  get requestContactSent(): boolean {
    return !!this.otherMember?.contactrequests?.some(({ userid }) => userid === this.currentUserId);
  }

  get requestContactReceived(): boolean {
    return !!this.otherMember?.contactrequests?.some(
      ({ requesteduserid }) => requesteduserid === this.currentUserId,
    );
  }

  get footerType(): AddonMessagesFooterType {
    if (!this.otherMember) {
      return 'message';
    }
    const { isblocked, canmessage, requirescontact } = this.otherMember;
    if (isblocked) {
      return 'blocked';
    }
    if (this.requestContactReceived) {
      return 'requestReceived';
    }
    if (canmessage) {
      return 'message';
    }
    if (this.requestContactSent) {
      return 'requestSent';
    }

    return requirescontact ? 'requiresContact' : 'unable';
  }
}
