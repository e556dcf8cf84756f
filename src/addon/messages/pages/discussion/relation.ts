import type { AddonMessagesConversationMember } from '../../records';

/** What stands at the foot of a conversation: the box for a message, or why there is none. */
export type AddonMessagesFooterType =
  'message' | 'blocked' | 'requestReceived' | 'requestSent' | 'requiresContact' | 'unable';

/** How the user stands to the other one in a conversation of two. Groups and older sites have no such member. */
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
