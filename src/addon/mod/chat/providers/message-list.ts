import type { AddonModChatProvider } from './chat';
import type { AddonModChatHelperProvider, AddonModChatMessage } from './helper';

/** What was said in a chat, in its order. */
export class AddonModChatMessageList {
  readonly messages: AddonModChatMessage[] = [];

  constructor(
    private readonly provider: AddonModChatProvider,
    private readonly helper: AddonModChatHelperProvider,
    private readonly currentUserId: number,
    private readonly courseId: number,
    private readonly siteId: string,
  ) {}

  /** Each message may come only once: it changes in place. */
  async add(messages: AddonModChatMessage[]): Promise<void> {
    await this.provider.getMessagesUserData(messages, this.courseId, this.siteId);
    for (const message of messages) {
      this.helper.formatMessage(this.currentUserId, message, this.messages.at(-1));
      this.messages.push(message);
      message.showTail = true;
      if (message.beep && message.beep !== String(this.currentUserId)) {
        void this.provider
          .getUserFullname(message.beep, this.courseId, this.siteId)
          .then(name => (message.beepWho = name));
      }
    }
  }
}
