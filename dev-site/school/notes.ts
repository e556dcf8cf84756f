import type { AddonNotesPublishState } from '../../src/addon/notes/site-functions';

export interface SchoolNote {
  id: number;
  /** The user who wrote it. */
  authorId: number;
  /** The user whom it is about. */
  userId: number;
  courseId: number;
  state: AddonNotesPublishState;
  /** HTML. */
  text: string;
  /** Unix seconds. */
  created: number;
}

const HOUR = 3600;

/** The oldest first. */
const NOTES: Pick<SchoolNote, 'authorId' | 'userId' | 'courseId' | 'state' | 'text'>[] = [
  { authorId: 4, userId: 3, courseId: 2, state: 'site', text: 'Sits better in the first row.' },
  { authorId: 17, userId: 9, courseId: 2, state: 'course', text: 'Draws <em>every</em> cell twice.' },
  {
    authorId: 4,
    userId: 3,
    courseId: 2,
    state: 'course',
    text: 'Has asked for more time at the microscope.',
  },
  { authorId: 4, userId: 10, courseId: 2, state: 'course', text: 'تكتب ملاحظات ممتازة في المختبر.' },
  { authorId: 4, userId: 3, courseId: 2, state: 'personal', text: 'Talk about the report on Friday.' },
  { authorId: 17, userId: 3, courseId: 2, state: 'personal', text: 'Could help Cher with the drawings.' },
  { authorId: 4, userId: 9, courseId: 3, state: 'personal', text: 'Knows the harbour by heart.' },
  { authorId: 4, userId: 5, courseId: 3, state: 'personal', text: 'Lends books to everybody.' },
  { authorId: 17, userId: 9, courseId: 3, state: 'personal', text: 'Ask about the old maps.' },
  { authorId: 17, userId: 5, courseId: 3, state: 'personal', text: 'Was away for a week.' },
];

export function makeNotes(): SchoolNote[] {
  const now = Math.floor(Date.now() / 1000);

  return NOTES.map((note, index) => ({
    ...note,
    id: 700 + index,
    created: now - (NOTES.length - index) * 9 * HOUR,
  }));
}
