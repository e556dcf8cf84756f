import type { AddonMessagesMessageEntry } from './message-list';

/** Messages that are drawn together, and cost nothing together while they are out of sight. */
export interface AddonMessagesMessageBlock {
  messages: AddonMessagesMessageEntry[];
}

/** A block that new messages have made so long takes no more. */
const LIMIT = 16;

/** Divides a conversation into blocks. A message stays in its block, so that nothing is drawn again when others come. */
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
