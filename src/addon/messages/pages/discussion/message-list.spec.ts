import { AddonMessagesMessageEntry, AddonMessagesMessageList } from './message-list';

const ME = 1;
const ADA = 2;
const BEN = 3;
const NOON = new Date(2026, 3, 1, 12).getTime();

let list: AddonMessagesMessageList;

beforeEach(() => {
  list = new AddonMessagesMessageList(ME);
});

describe('the marks beside a message', () => {
  const show = (isGroup: boolean, ...written: [writer: number, time: Date][]): string[] => {
    list.isGroup = isGroup;
    [ADA, BEN].forEach(id => list.members.set(id, { id, fullname: '' }));
    read(...written.map(([writer, time], index) => message(index + 1, writer, time.getTime())));

    return list.messages.map(({ showDate, showUserData, showTail }) =>
      [showDate && 'date', showUserData && 'writer', showTail && 'tail'].filter(Boolean).join(' '),
    );
  };
  const at = (minute: number): Date => new Date(2026, 3, 1, 12, minute);

  it('in a group: the writer above consecutive messages, and a tail at the last one', () => {
    expect(show(true, [ADA, at(0)], [ADA, at(1)], [BEN, at(2)], [ME, at(3)], [7, at(4)])).toEqual([
      'date writer',
      'tail',
      'writer tail',
      'tail',
      'tail',
    ]);
  });

  it('start again at midnight', () => {
    const night = [new Date(2026, 3, 1, 23, 59), new Date(2026, 3, 2, 0, 1)];
    expect(show(true, [ADA, night[0]], [ADA, night[1]])).toEqual(['date writer tail', 'date writer tail']);
  });

  it('between two people: no writer', () => {
    expect(show(false, [ADA, at(0)], [ME, at(1)])).toEqual(['date tail', 'tail']);
  });
});

describe('reading messages again', () => {
  it('removes deleted messages, but none from before the requested period', () => {
    read(message(1), message(2), message(3), message(4));
    const [, , third] = list.messages;
    read.since(NOON + 2, message(3), message(5));
    expect(ids()).toEqual([1, 2, 3, 5]);
    expect(list.messages[2]).toBe(third);
  });

  it('keeps a message that was sent after the request began', () => {
    const known = list.getHashes();
    const typed = type('Hello');
    list.changeMessage(typed, { id: 9, pending: false, sending: false });
    list.refresh({ messages: [message(1)], waiting: [], since: 0, known });
    expect(ids()).toEqual([1, 9]);
    read(message(1));
    expect(ids()).toEqual([1]);
  });
});

describe('a message that is being sent', () => {
  it('is shown once, whether it is still typed, unsent or already on the site', () => {
    read(message(1, ME, NOON, 'Hello'));
    const typed = type('Hello');
    const waiting = { ...message(0, ME, NOON + 60, 'Hello'), id: null, pending: true };
    const arrived = message(2, ME, NOON + 90, '<p>Hello</p>');
    const known = list.getHashes();
    list.refresh({ messages: [message(1, ME, NOON, 'Hello'), arrived], waiting: [waiting], since: 0, known });
    expect(ids()).toEqual([1, null]);

    list.changeMessage(typed, { ...arrived, pending: false, sending: false });
    expect(ids()).toEqual([1, 2]);
    expect(list.messages[1]).toBe(typed);
    read(message(1, ME, NOON, 'Hello'), arrived);
    expect(list.messages[1]).toBe(typed);
  });

  it('is shown as often as it was written, and can be removed separately', () => {
    const [first, second] = [type('ok', NOON), type('ok', NOON + 1)];
    read(message(1, ADA, NOON + 5));
    expect(ids()).toEqual([1, null, null]);
    list.removeMessage(first.hash!);
    expect(list.messages.slice(1)).toEqual([second]);
  });
});

const read = Object.assign((...messages: AddonMessagesMessageEntry[]) => read.since(0, ...messages), {
  since: (since: number, ...messages: AddonMessagesMessageEntry[]) =>
    list.refresh({ messages, waiting: [], since, known: list.getHashes() }),
});

function message(
  id: number,
  useridfrom = ADA,
  timecreated = NOON + id,
  text = `${id}`,
): AddonMessagesMessageEntry {
  return { id, useridfrom, timecreated, text };
}

function type(text: string, timecreated = NOON + 50): AddonMessagesMessageEntry {
  const entry = { ...message(0, ME, timecreated, text), id: null, pending: true, sending: true };
  list.addMessage(entry, false);

  return entry;
}

function ids(): (number | null)[] {
  return list.messages.map(({ id }) => id);
}
