export interface SchoolComment {
  id: number;
  /** Identifies the list: the parameters of the functions, joined. */
  list: string;
  userId: number;
  /** Without markup. */
  text: string;
  /** Unix seconds. */
  created: number;
}

const HOUR = 3600;

/** By course. The oldest first. */
const COURSE_COMMENTS: Record<number, [userId: number, text: string][]> = {
  2: [
    [4, 'Write here what you think of this course.'],
    ...[9, 10, 12, 14, 9, 13, 15, 16, 11, 12].map((userId, i): [number, string] => [
      userId,
      `Chapter ${i + 1} was ${i % 3 ? 'easier than I thought' : 'my favourite so far'}.`,
    ]),
    [10, 'المختبر رائع!'],
    [14, 'Who has the drawing of the onion cell?\nMine got wet < 5 minutes after I had finished it.'],
  ],
  3: [
    [3, 'The letter of the merchant is hard to read.'],
    [5, 'There is a better copy in the library.'],
    [3, 'Thank you!'],
    [5, 'You are welcome.'],
  ],
};

export function makeComments(): SchoolComment[] {
  const now = Math.floor(Date.now() / 1000);

  return Object.entries(COURSE_COMMENTS).flatMap(([courseId, comments]) =>
    comments.map(([userId, text], index) => ({
      id: Number(courseId) * 100 + index,
      list: `course:${courseId}:block_comments:0:page_comments`,
      userId,
      text,
      created: now - (comments.length - index) * 7 * HOUR,
    })),
  );
}
