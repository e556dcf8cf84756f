import type { AddonModDataAction, AddonModDataChangeKey } from './offline';

/**
 * What a change of an entry does to another one that waits of the same entry: it may take its place, or change what that one
 * does. Where nothing stands, both wait. The same change again always takes the place of the earlier one.
 */
const MEETINGS: Record<
  AddonModDataAction,
  Partial<Record<AddonModDataAction, 'replaces it' | 'joins it'>>
> = {
  // Saving an entry takes its waiting deletion back.
  add: { delete: 'replaces it' },
  edit: { add: 'joins it', delete: 'replaces it' },
  // The others stay, since a deletion can be taken back. A new entry that is deleted never leaves the device.
  delete: {},
  approve: { disapprove: 'replaces it' },
  disapprove: { approve: 'replaces it' },
};

/** In which order the changes of an entry go to the site, as SQL sorts them. */
export const CHANGES_ORDER = "instr('add edit approve disapprove delete', action), timemodified";

/** Gives the change that is to be stored, and the one whose place it takes. */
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
