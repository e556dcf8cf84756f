import type { AddonModDataAction, AddonModDataChangeKey } from './offline';

/**
 * What a new change does with an unsent change of the same entry: it replaces it, or is merged into it. For pairs that aren't
 * listed, both changes are sent. A change always replaces an earlier one of the same kind.
 */
const MEETINGS: Record<
  AddonModDataAction,
  Partial<Record<AddonModDataAction, 'replaces it' | 'joins it'>>
> = {
  // Saving an entry cancels its unsent deletion.
  add: { delete: 'replaces it' },
  edit: { add: 'joins it', delete: 'replaces it' },
  // A deletion can be cancelled, so the other changes stay. A new entry that is deleted is never sent.
  delete: {},
  approve: { disapprove: 'replaces it' },
  disapprove: { approve: 'replaces it' },
};

/** The order in which the changes of an entry are sent, for SQL. */
export const CHANGES_ORDER = "instr('add edit approve disapprove delete', action), timemodified";

/** Returns the change to store, and the one that it replaces. */
export function meet<Key extends AddonModDataChangeKey>(
  change: Key,
  waiting: readonly AddonModDataChangeKey[],
): { change: Key; replaced?: AddonModDataChangeKey } {
  const find = (effect: string): AddonModDataChangeKey | undefined =>
    waiting.find(({ action }) => MEETINGS[change.action][action] === effect);
  const joined = find('joins it');
  const replaced = find('replaces it');

  return {
    change: joined ? { ...change, action: joined.action } : change,
    replaced: replaced && { dataid: replaced.dataid, entryid: replaced.entryid, action: replaced.action },
  };
}
