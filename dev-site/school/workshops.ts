/** An aspect that reviewers assess. */
export interface SchoolDimension {
  /** HTML. */
  description: string;
  weight?: number;
  /** The highest grade; negative for the scale `WORKSHOP_SCALE`. */
  grade?: number;
  /** HTML: the two answers to an assertion, first the wrong one. */
  answers?: [string, string];
  /** The levels of a criterion, each with its points. */
  levels?: { id: number; definition: string; points: number }[];
}

export interface SchoolWork {
  id: number;
  authorId: number;
  /** Without markup. */
  title: string;
  /** HTML. */
  content: string;
  /** Paths. */
  files: string[];
  /** Unix seconds. */
  modified: number;
  isPublished?: boolean;
  /** HTML, by a teacher. */
  feedback?: string;
  /** A teacher's grade, which replaces the calculated one. */
  grade?: number;
  /** The teacher who gave it. */
  graderId?: number;
}

export interface SchoolAssessment {
  id: number;
  workId: number;
  reviewerId: number;
  weight: number;
  /** The fields as the app has sent them, by name: "grade__idx_0" and so on. Empty before the assessment. */
  values: Record<string, string>;
  /** HTML, for the author. */
  feedback: string;
  /** Paths. */
  files: string[];
  /** Unix seconds; 0 before the assessment. */
  modified: number;
  /** HTML, by a teacher, for the reviewer. */
  reviewerFeedback?: string;
  /** A teacher's grade for assessing, which replaces the calculated one. */
  grade?: number;
  graderId?: number;
}

export interface SchoolWorkshop {
  /** The course module. */
  cmid: number;
  phase: 10 | 20 | 30 | 40 | 50;
  strategy: string;
  /** Whether submissions have a text and files: 0 no, 1 optional, 2 required. */
  text: 0 | 1 | 2;
  attachments: 0 | 1 | 2;
  /** The same for the overall feedback. */
  feedback: 0 | 1 | 2;
  /**
   * When examples are assessed: 0 at any time, 1 before submitting, 2 before assessing others. Absent without examples.
   */
  examples?: 0 | 1 | 2;
  dimensions: SchoolDimension[];
  works: SchoolWork[];
  assessments: SchoolAssessment[];
}

/** The lowest first. */
export const WORKSHOP_SCALE = 'Not yet,Nearly,Well done';

const STUDENT = 3;
const ELIF = 5;
const IREM = 9;
const LAYLA = 10;
const TEACHER = 4;
const DAY = 24 * 3600;

const ASPECTS: SchoolDimension[] = [
  { description: '<p>Are all parts of the cell there?</p>', grade: 10, weight: 2 },
  { description: '<p>Can you read the <em>labels</em>?</p>', grade: -1, weight: 1 },
];
const QUESTIONS: SchoolDimension[] = [
  { description: '<p>What has surprised you?</p>' },
  { description: '<p>What would you change?</p>' },
];
const ASSERTIONS: SchoolDimension[] = [
  { description: '<p>The picture is sharp.</p>', answers: ['No', 'Yes'], weight: 1 },
  { description: '<p>It says how much it is enlarged.</p>', answers: ['Missing', 'There'], weight: 1 },
];
const CRITERIA: SchoolDimension[] = [
  {
    description: '<p>Sources</p>',
    levels: [
      { id: 1, definition: '<p>None</p>', points: 0 },
      { id: 2, definition: '<p>One or two</p>', points: 2 },
      { id: 3, definition: '<p>Three or more, <strong>compared</strong></p>', points: 4 },
    ],
  },
  {
    description: '<p>Language</p>',
    levels: [
      { id: 4, definition: '<p>Hard to follow</p>', points: 0 },
      { id: 5, definition: '<p>Clear</p>', points: 3 },
    ],
  },
];

export function makeWorkshops(): SchoolWorkshop[] {
  return [
    {
      ...makeWorkshop(112, 30, 'accumulative', ASPECTS),
      works: [
        makeWork(1120, STUDENT, 'An onion cell', ['onion.png']),
        makeWork(1121, ELIF, 'A cell of a leaf', ['leaf.png', 'notes.txt']),
        makeWork(1122, IREM, 'Cells & membranes'),
      ],
      assessments: [
        makeAssessment(11200, 1121, STUDENT),
        {
          ...makeAssessment(11201, 1122, STUDENT, { grade__idx_0: '7', grade__idx_1: '2' }),
          feedback: '<p>I like the colours.</p>',
        },
        makeAssessment(11202, 1120, ELIF, {
          grade__idx_0: '9',
          peercomment__idx_0: 'The nucleus is hard to find.',
          grade__idx_1: '3',
        }),
        makeAssessment(11203, 1120, IREM),
      ],
    },
    makeWorkshop(150, 10, 'comments', QUESTIONS),
    {
      ...makeWorkshop(151, 20, 'rubric', CRITERIA),
      text: 2,
      works: [makeWork(1510, IREM, 'Why leaves are green')],
    },
    { ...makeWorkshop(152, 20, 'comments', QUESTIONS), examples: 1 },
    {
      ...makeWorkshop(153, 40, 'numerrors', ASSERTIONS),
      works: [makeWork(1530, STUDENT, 'Pollen', ['pollen.png']), makeWork(1531, ELIF, 'A drop of water')],
      assessments: [
        makeAssessment(15300, 1531, STUDENT, { grade__idx_0: '1', grade__idx_1: '-1' }),
        makeAssessment(15301, 1530, ELIF, {
          grade__idx_0: '1',
          grade__idx_1: '1',
          peercomment__idx_1: 'By how much?',
        }),
      ],
    },
    {
      ...makeWorkshop(154, 50, 'rubric', CRITERIA),
      works: [
        {
          ...makeWork(1540, STUDENT, 'Peas and their parents'),
          feedback: '<p>Well told, and <em>well</em> proven.</p>',
          grade: 75,
          graderId: TEACHER,
        },
        { ...makeWork(1541, LAYLA, 'العيون الزرقاء'), isPublished: true },
      ],
      assessments: [
        makeAssessment(15400, 1541, STUDENT, { chosenlevelid__idx_0: '3', chosenlevelid__idx_1: '5' }),
        {
          ...makeAssessment(15401, 1540, LAYLA, { chosenlevelid__idx_0: '2', chosenlevelid__idx_1: '5' }),
          feedback: '<p>Where did you read about Mendel?</p>',
          files: ['/154/mod_workshop/overallfeedback_attachment/15401/sources.pdf'],
          reviewerFeedback: '<p>A good question.</p>',
          graderId: TEACHER,
        },
      ],
    },
    {
      ...makeWorkshop(155, 30, 'thumbs', QUESTIONS),
      works: [makeWork(1550, ELIF, 'A day without light')],
      assessments: [makeAssessment(15500, 1550, STUDENT)],
    },
  ];
}

function makeWorkshop(
  cmid: number,
  phase: SchoolWorkshop['phase'],
  strategy: string,
  dimensions: SchoolDimension[],
): SchoolWorkshop {
  return {
    cmid,
    phase,
    strategy,
    text: 1,
    attachments: 1,
    feedback: 1,
    dimensions,
    works: [],
    assessments: [],
  };
}

function makeWork(id: number, authorId: number, title: string, files: string[] = []): SchoolWork {
  return {
    id,
    authorId,
    title,
    content: `<p>This is what I have found out: ${title.toLowerCase().replace('&', '&amp;')}.</p>`,
    files: files.map(name => `/${Math.floor(id / 10)}/mod_workshop/submission_attachment/${id}/${name}`),
    modified: Math.floor(Date.now() / 1000) - 3 * DAY,
  };
}

function makeAssessment(
  id: number,
  workId: number,
  reviewerId: number,
  values: Record<string, string> = {},
): SchoolAssessment {
  const isDone = Object.keys(values).length > 0;

  return {
    id,
    workId,
    reviewerId,
    weight: 1,
    values,
    feedback: '',
    files: [],
    modified: isDone ? Math.floor(Date.now() / 1000) - DAY : 0,
  };
}
