import type { AddonModChatProvider } from './chat';
import type { AddonModChatHelperProvider, AddonModChatMessage } from './helper';

/** Messages that are drawn together. Blocks out of sight are skipped. */
export interface AddonModChatMessageBlock {
  messages: AddonModChatMessage[];
}

const BLOCK_LENGTH = 16;

/** The messages of a chat, in their order. */
export class AddonModChatMessageList {
  readonly messages: AddonModChatMessage[] = [];
  /** The same messages, in blocks. */
  readonly blocks: AddonModChatMessageBlock[] = [];

  /** The messages whose writers couldn't be loaded yet. */
  private nameless: AddonModChatMessage[] = [];

  constructor(
    private readonly provider: AddonModChatProvider,
    private readonly helper: AddonModChatHelperProvider,
    private readonly currentUserId: number,
    private readonly courseId: number,
    private readonly siteId: string,
  ) {}

  /**
   * Adds new messages, and changes their records. The names of the writers are loaded later. If that fails, the next call
   * tries again, even with an empty list.
   */
  add(messages: AddonModChatMessage[]): void {
    for (const message of messages) {
      this.helper.formatMessage(this.currentUserId, message, this.messages.at(-1));
      this.messages.push(message);
      this.putIntoBlock(message);
      message.showTail = true;
      if (message.beep && message.beep !== String(this.currentUserId)) {
        void this.provider
          .getUserFullname(message.beep, this.courseId, this.siteId)
          .then(name => (message.beepWho = name));
      }
    }
    void this.nameWriters([...this.nameless.splice(0), ...messages]);
  }

  private async nameWriters(messages: AddonModChatMessage[]): Promise<void> {
    await this.provider.getMessagesUserData(messages, this.courseId, this.siteId);
    this.nameless.push(...messages.filter(({ userfullname }) => !userfullname));
  }

  private putIntoBlock(message: AddonModChatMessage): void {
    const last = this.blocks.at(-1);
    if (last && last.messages.length < BLOCK_LENGTH) {
      last.messages.push(message);
    } else {
      this.blocks.push({ messages: [message] });
    }
  }
}
