import type { CoreBlockRecord } from '../site-functions';

/** Replaces the shown list by a new one. Blocks in both lists keep their object, and so their component and its state. */
export function renewBlocks(shown: CoreBlockRecord[], blocks: CoreBlockRecord[]): CoreBlockRecord[] {
  return blocks.map(block => {
    const known = shown.find(({ instanceid }) => instanceid === block.instanceid);
    const { visible, contents, configs } = block;

    return known ? Object.assign(known, { visible, contents, configs }) : block;
  });
}
