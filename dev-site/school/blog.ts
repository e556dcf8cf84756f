export interface SchoolBlogEntry {
  id: number;
  userId: number;
  courseId?: number;
  /** Without markup. */
  subject: string;
  /** HTML. "SITE" stands for the site's address. */
  summary: string;
  state: 'draft' | 'site' | 'public';
  /** Unix seconds. */
  created: number;
  modified?: number;
  /** Ids of tags. */
  tags?: number[];
  /** Names of its files. */
  files?: string[];
  /** The address at which it was first published. */
  original?: string;
}

const HOUR = 3600;

/** The newest first. */
export function makeBlog(): SchoolBlogEntry[] {
  const now = Math.floor(Date.now() / 1000);

  return [
    {
      id: 40,
      userId: 3,
      subject: 'Half a thought',
      summary: '<p>To be continued…</p>',
      state: 'draft',
      created: now - HOUR,
    },
    {
      id: 39,
      userId: 4,
      courseId: 3,
      subject: 'What a galley looked like <inside>',
      summary:
        '<p>We went to the museum, and this is what stood there:</p><p><img src="SITE/webservice/pluginfile.php/1/blog/post/39/galley.png" alt="A galley"></p>',
      state: 'site',
      created: now - 5 * HOUR,
      modified: now - 2 * HOUR,
      tags: [5],
      files: ['plan of a galley.pdf'],
      original: 'https://museum.example/blog/galley',
    },
    {
      id: 38,
      userId: 10,
      courseId: 3,
      subject: 'رحلة إلى الإسكندرية',
      summary: '<p dir="rtl">زرنا المكتبة والميناء.</p>',
      state: 'public',
      created: now - 30 * HOUR,
    },
    ...Array.from({ length: 24 }, (_, i): SchoolBlogEntry => {
      const day = 24 - i;

      return {
        id: day,
        // The student has written every second one.
        userId: day % 2 ? 3 : 5,
        subject: `Logbook, day ${day}`,
        summary: `<p>Wind from the ${['north', 'east', 'south', 'west'][day % 4]}, ${day} miles.</p>`,
        state: 'site',
        created: now - (i + 3) * 24 * HOUR,
      };
    }),
  ];
}
