import { getWords } from '@providers/utils/text/html';
import { md5 } from '@providers/utils/text/md5';
import { sortMessages } from '../../providers/display';
import type { AddonMessagesConversationMember } from '../../records';
import { AddonMessagesMessageBlock, AddonMessagesMessageBlocks } from './message-blocks';

/** Milliseconds. */
const QUARTER_HOUR = 900_000;

/** A message as it stands in a conversation. */
export interface AddonMessagesMessageEntry {
  /** None while the site hasn't got it. */
  id: number | null;
  /** HTML. */
  text: string;
  smallmessage?: string;
  /** Milliseconds. */
  timecreated: number;
  useridfrom: number;
  /** Whether the site hasn't got it yet. */
  pending?: boolean;
  /** Whether it was written on this page, and is on its way. */
  sending?: boolean;
  /** Seconds; 0 while it is unread. Only on sites without conversations. */
  timeread?: number;
  /** Where it waits to go: to a conversation or to a user. */
  conversationid?: number;
  touserid?: number;

  /** What it is known by in its list. */
  hash?: string;
  /** Whether somebody has just written it. */
  isNew?: boolean;
  /** Whether a new day begins with it. */
  showDate?: boolean;
  /** Whether its writer stands above it. */
  showUserData?: boolean;
  /** Whether it is the last one that its writer has sent in a row. */
  showTail?: boolean;
}

/** What the site and the device have said of a conversation. */
export interface AddonMessagesReadMessages {
  /** From the site. */
  messages: AddonMessagesMessageEntry[];
  /** From the device. */
  waiting: AddonMessagesMessageEntry[];
  /** Messages up to then weren't asked for, and stay. Milliseconds; 0 when all were. */
  since: number;
  /** What was there as the question was asked. Newer ones stay too. */
  known: ReadonlySet<string>;
}

/** The messages of a conversation, the oldest first, and what each shows beside its text. */
export class AddonMessagesMessageList {
  readonly messages: AddonMessagesMessageEntry[] = [];
  /** The same, as they are drawn. */
  blocks: AddonMessagesMessageBlock[] = [];
  /** Those who have written here, by their ids. */
  readonly members = new Map<number, AddonMessagesConversationMember>();
  isGroup = false;
  /** The message with which the unread ones begin; 0 for none, and -1 once the user has answered. */
  unreadMessageFrom = 0;

  /** Whether a message outlives the next sweep, by its hash. */
  private readonly keepMessageMap = new Map<string, boolean>();
  private readonly divider = new AddonMessagesMessageBlocks();
  private readonly days = new Map<number, number>();

  constructor(readonly currentUserId: number) {}

  has(message: AddonMessagesMessageEntry): boolean {
    return this.keepMessageMap.has(getHash(message));
  }

  /** A message that is there already stays as it is. */
  addMessage(message: AddonMessagesMessageEntry, keep = true): void {
    message.hash = getHash(message);
    if (!this.keepMessageMap.has(message.hash)) {
      this.messages.push(message);
    }
    this.keepMessageMap.set(message.hash, keep);
  }

  /** Takes a message out, unless it was marked to stay: the mark goes then. */
  removeMessage(hash: string): void {
    if (this.keepMessageMap.get(hash)) {
      this.keepMessageMap.set(hash, false);

      return;
    }
    this.keepMessageMap.delete(hash);
    const index = this.messages.findIndex(message => message.hash === hash);
    if (index >= 0) {
      this.messages.splice(index, 1);
    }
  }

  getHashes(): ReadonlySet<string> {
    return new Set(this.keepMessageMap.keys());
  }

  /** Takes in what was read, and takes out what is gone. */
  refresh({ messages, waiting, since, known }: AddonMessagesReadMessages): void {
    const found = [...this.leaveOutCopies(messages), ...this.leaveOutCopies(waiting)];
    found.forEach(message => this.addMessage(message));
    const readTimes = new Map(found.map(({ hash, timeread }) => [hash, timeread]));
    for (const message of this.messages) {
      const { hash, id, sending, timecreated } = message;
      message.timeread = readTimes.get(hash) ?? message.timeread;
      if (sending || !known.has(hash!) || (id && timecreated <= since)) {
        this.keepMessageMap.set(hash!, true);
      }
    }
    [...this.keepMessageMap.keys()].forEach(hash => this.removeMessage(hash));
    this.arrange();
  }

  /** Makes a message of what has become of it. It stays the same one, so that nothing moves on the screen. */
  changeMessage(message: AddonMessagesMessageEntry, change: Partial<AddonMessagesMessageEntry>): void {
    this.keepMessageMap.delete(message.hash!);
    Object.assign(message, change);
    if (this.has(message)) {
      // It was read meanwhile.
      this.messages.splice(this.messages.indexOf(message), 1);
    } else {
      message.hash = getHash(message);
      this.keepMessageMap.set(message.hash, false);
    }
    this.arrange();
  }

  /** Finds the first of so many messages that others have written last. */
  findUnread(count: number): number | undefined {
    const received = this.messages.filter(({ id, useridfrom }) => id && useridfrom !== this.currentUserId);

    return received.at(-count)?.id ?? undefined;
  }

  /** Puts the messages in their order, and settles what each shows. */
  arrange(): void {
    const messages = sortMessages(this.messages);
    messages.forEach((message, index) => {
      message.showDate = this.showDate(message, messages[index - 1]);
      message.showUserData = this.showUserData(message, messages[index - 1]);
    });
    messages.forEach((message, index) => (message.showTail = this.showTail(message, messages[index + 1])));
    this.blocks = this.divider.divide(messages);
  }

  showDate({ timecreated }: AddonMessagesMessageEntry, previous?: AddonMessagesMessageEntry): boolean {
    return !previous || this.getDay(timecreated) !== this.getDay(previous.timecreated);
  }

  showUserData(
    { useridfrom, showDate }: AddonMessagesMessageEntry,
    previous?: AddonMessagesMessageEntry,
  ): boolean {
    return (
      this.isGroup &&
      useridfrom !== this.currentUserId &&
      this.members.has(useridfrom) &&
      (previous?.useridfrom !== useridfrom || !!showDate)
    );
  }

  showTail({ useridfrom }: AddonMessagesMessageEntry, next?: AddonMessagesMessageEntry): boolean {
    return next?.useridfrom !== useridfrom || !!next.showDate;
  }

  /** Gives midnight, where the device is. It is always on a quarter of an hour, and asked for thousands of times. */
  private getDay(time: number): number {
    const quarter = Math.floor(time / QUARTER_HOUR);
    let day = this.days.get(quarter);
    if (day === undefined) {
      day = new Date(time).setHours(0, 0, 0, 0);
      this.days.set(quarter, day);
    }

    return day;
  }

  /** What is on its way from this page may have reached its table, and even the site, before the page hears of it. */
  private leaveOutCopies(messages: AddonMessagesMessageEntry[]): AddonMessagesMessageEntry[] {
    const sending = this.messages.filter(message => message.sending).map(({ text }) => getWords(text));
    if (!sending.length) {
      return messages;
    }
    const last = this.messages.findLast(({ id }) => id)?.timecreated ?? 0;

    return messages.filter(message => {
      const isNew =
        message.useridfrom === this.currentUserId &&
        (!message.id || message.timecreated >= last) &&
        !this.has(message);
      const copy = isNew ? sending.indexOf(getWords(message.text)) : -1;

      return copy < 0 || !sending.splice(copy, 1);
    });
  }
}

/**
 * The text names only what has no id yet: the site may write the text of one message anew each time, with other ids for the
 * players in it.
 */
function getHash({ id, text, timecreated, useridfrom }: AddonMessagesMessageEntry): string {
  return `${md5(String(id || text))}#${timecreated}#${useridfrom}`;
}
