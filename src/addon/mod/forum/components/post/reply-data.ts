import type { AddonModForumPostFormData } from '../../providers/helper';

/** The data of a discussion's reply form. All posts share one object, so that only one form is open at a time. */
export interface AddonModForumReplyData extends AddonModForumPostFormData {
  /** The id of the post to reply to; 0 if no form is open. */
  replyingTo: number;
  /** Whether the form edits an unsent reply. */
  isEditing: boolean;
  isSending?: boolean;
}

export function makeReplyData(): AddonModForumReplyData {
  return { replyingTo: 0, isEditing: false, subject: '', message: null, files: [], isprivatereply: false };
}
