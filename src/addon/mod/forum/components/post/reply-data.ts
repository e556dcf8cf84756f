import type { AddonModForumPostFormData } from '../../providers/helper';

/** The reply form of a discussion. All its posts share one, so that only one is open at a time. */
export interface AddonModForumReplyData extends AddonModForumPostFormData {
  /** The post that is answered; 0 while no form is open. */
  replyingTo: number;
  /** Whether the form changes a reply that waits on the device. */
  isEditing: boolean;
}

export function makeReplyData(): AddonModForumReplyData {
  return { replyingTo: 0, isEditing: false, subject: '', message: null, files: [], isprivatereply: false };
}
