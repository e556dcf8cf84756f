import type { AddonMessagesMessageEntry } from './message-list';

/** Messages that are rendered together, and removed from rendering together while they are outside the screen. */
export interface AddonMessagesMessageBlock {
  messages: AddonMessagesMessageEntry[];
}

/** A block that has grown to this size by new messages gets no more. */
const LIMIT = 16;

/**
 * Divides a conversation into blocks. A message stays in its block, so that nothing is rendered again when others are
 * added.
 */
export class AddonMessagesMessageBlocks {
  private readonly blocks = new WeakMap<AddonMessagesMessageEntry, AddonMessagesMessageBlock>();

  divide(messages: AddonMessagesMessageEntry[]): AddonMessagesMessageBlock[] {
    const divided = new Set<AddonMessagesMessageBlock>();
    let block: AddonMessagesMessageBlock | undefined;
    for (const message of messages) {
      const own = this.blocks.get(message);
      if (own && !divided.has(own)) {
        block = own;
        block.messages = [];
      } else if (!block || (own !== block && block.messages.length >= LIMIT)) {
        block = { messages: [] };
      }
      divided.add(block);
      block.messages.push(message);
      this.blocks.set(message, block);
    }

    return [...divided];
  }
}
