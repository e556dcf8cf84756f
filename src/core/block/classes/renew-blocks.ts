import type { CoreBlockRecord } from '../site-functions';

/** Puts a new list in the place of what is shown. Blocks that are in both keep their record, and so their place and state. */
export function renewBlocks(shown: CoreBlockRecord[], blocks: CoreBlockRecord[]): CoreBlockRecord[] {
  return blocks.map(block => {
    const known = shown.find(({ instanceid }) => instanceid === block.instanceid);
    const { visible, contents, configs } = block;

    return known ? Object.assign(known, { visible, contents, configs }) : block;
  });
}
