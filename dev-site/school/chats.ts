/** A message in a chat, or an event such as somebody entering. */
export interface SchoolChatMessage {
  userId: number;
  /** HTML. "enter" or "exit" for an event. */
  text: string;
  isOfSite: boolean;
  /**
   * Unix seconds. Each message in a room needs a different time: the app asks for messages by their time, and would
   * otherwise miss one or get it twice.
   */
  time: number;
}

const TEACHER = 4;
const STUDENT = 3;
const STUDENT_2 = 5;

/** The chat, the group (0 for all), how many days ago it began, and its messages with the ids of their authors. */
export type PastSession = [cmid: number, groupId: number, days: number, said: [number, string][]];

export const PAST_SESSIONS: PastSession[] = [
  [
    203,
    0,
    7,
    [
      [TEACHER, 'Good evening. Who has a question about the essay?'],
      [STUDENT, 'How long may it be?'],
      [TEACHER, 'To Deniz Aydın: two pages.'],
      [STUDENT_2, '/me writes that down'],
      [9, 'So do I.'],
      [10, 'شكرا'],
      [STUDENT, 'beep 5'],
      [TEACHER, 'beep all'],
      [TEACHER, 'See you <strong>next week</strong>.'],
    ],
  ],
  // A session without an answer.
  [203, 0, 3, [[STUDENT, 'Is anybody here?']]],
  [
    232,
    11,
    2,
    [
      [STUDENT, 'Who brings the slides?'],
      [9, 'I do.'],
    ],
  ],
  [
    232,
    12,
    1,
    [
      [STUDENT_2, 'We have all we need.'],
      [TEACHER, 'Well done.'],
    ],
  ],
];
