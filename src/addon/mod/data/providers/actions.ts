import type { AddonModDataAccessInformation, AddonModDataDatabase } from '../site-functions';
import type { AddonModDataEntry } from './reads';

/** The tags for actions and details that templates can contain. */
const TAG_ACTIONS = [
  'more',
  'moreurl',
  'user',
  'userpicture',
  'timeadded',
  'timemodified',
  'tags',
  'edit',
  'delete',
  'approve',
  'disapprove',
  'approvalstatus',
  'comments',
  'delcheck',
  'export',
] as const;

export type AddonModDataTagAction = (typeof TAG_ACTIONS)[number];

/** Which of them are available for an entry. */
export type AddonModDataActions = Readonly<Record<AddonModDataTagAction, boolean>>;

export function getActions(
  { approval, comments }: AddonModDataDatabase,
  { canapprove }: AddonModDataAccessInformation,
  { id, canmanageentry, approved, deleted }: AddonModDataEntry,
): AddonModDataActions {
  // An entry that is only on the device can't be approved or commented.
  const isOnSite = id > 0;
  const canJudge = !!approval && canapprove && isOnSite && !deleted;

  return {
    more: true,
    moreurl: true,
    user: true,
    userpicture: true,
    timeadded: true,
    timemodified: true,
    tags: true,
    edit: canmanageentry && !deleted,
    // For a deleted entry, this button cancels the deletion.
    delete: canmanageentry,
    approve: canJudge && !approved,
    disapprove: canJudge && approved,
    approvalstatus: !!approval,
    comments: !!comments && isOnSite,
    delcheck: false,
    export: false,
  };
}

export function canAddEntry({ timeavailable, canaddentry }: AddonModDataAccessInformation): boolean {
  return timeavailable && canaddentry !== false;
}

export function isTagAction(name: string): name is AddonModDataTagAction {
  return (TAG_ACTIONS as readonly string[]).includes(name);
}
