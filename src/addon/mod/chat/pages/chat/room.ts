import { isWebServiceError } from '@providers/utils/utils/errors';
import type { AddonModChatProvider } from '../../providers/chat';
import type { AddonModChatMessageList } from '../../providers/message-list';

/** The live session of a chat: enters it, and brings what is said in and out. It needs no screen. */
export class AddonModChatRoom {
  sessionId?: string;

  private lastTime = 0;
  private fetching?: Promise<void>;

  constructor(
    private readonly provider: AddonModChatProvider,
    private readonly list: AddonModChatMessageList,
    private readonly chatId: number,
    private readonly siteId: string,
  ) {}

  async loginUser(): Promise<void> {
    this.sessionId = await this.provider.loginUser(this.chatId, this.siteId);
  }

  /** Reads what is new. On a slow line, a second question with the same marker would bring the same again. */
  fetchMessages(): Promise<void> {
    this.fetching ??= this.fetch().finally(() => (this.fetching = undefined));

    return this.fetching;
  }

  /**
   * Fails when the site doesn't confirm the message. It may have it all the same: then the list shows it.
   *
   * @param text HTML.
   * @param beepUserId Whom to call, with an empty text.
   */
  async sendMessage(text: string, beepUserId?: number): Promise<void> {
    await this.inSession(id => this.provider.sendMessage(id, text, beepUserId, this.siteId));
    void this.look();
  }

  private async look(): Promise<void> {
    // What runs already may have been asked before the message got there.
    await this.fetching?.catch(() => undefined);
    await this.fetchMessages().catch(() => undefined);
  }

  private async fetch(): Promise<void> {
    const { messages, chatnewlasttime } = await this.inSession(id =>
      this.provider.getLatestMessages(id, this.lastTime, this.siteId),
    );
    this.lastTime = chatnewlasttime || 0;
    this.list.add(messages);
  }

  /**
   * The site ends the session of a user who was silent for long, such as behind another page. Then this enters the room again.
   */
  private async inSession<T>(work: (sessionId: string) => Promise<T>): Promise<T> {
    try {
      return await work(this.sessionId!);
    } catch (error) {
      if (!isWebServiceError(error)) {
        throw error;
      }
      await this.loginUser();

      return work(this.sessionId!);
    }
  }
}
