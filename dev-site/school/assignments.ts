import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignConfigRecord,
} from '../../src/addon/mod/assign/site-functions';
import type { CoreCourseModuleBasicInfo } from '../../src/core/course/site-functions';
import type { SchoolCourse, SchoolModule } from './courses';
import { CROWD } from './people';
import { inTwoLanguages } from '../languages';

type Settings = Omit<
  AddonModAssignAssignmentRecord,
  'id' | 'cmid' | 'course' | 'coursemodule' | 'name' | 'intro' | 'configs' | 'introattachments'
>;

/** How an assignment is graded, as functions for course modules describe it. */
export type GradeInfo = Pick<CoreCourseModuleBasicInfo, 'grade' | 'scale' | 'advancedgrading' | 'outcomes'>;

export interface SchoolAssignment {
  settings: Settings;
  /** The types of submission plugins, each with its settings. */
  submission: Record<string, Record<string, string>>;
  gradeInfo: GradeInfo;
  /** Whether a team has submitted only when all its members have confirmed it. */
  needsWholeTeam?: boolean;
  /** Files below the description. */
  attachments: string[];
  /** Submissions that exist from the start. */
  work: SchoolWork[];
}

/** The submission of a student, or of a student for the team. */
export interface SchoolWork {
  userId: number;
  /** With markup. */
  text?: string;
  files?: string[];
  /** Whether it is still a draft. */
  isDraft?: boolean;
  /** Points, or the position in the scale. */
  grade?: number;
  /** With markup. */
  comment?: string;
}

const DAY = 24 * 3600;
const now = Math.floor(Date.now() / 1000);

export const SCALE = 'Not yet, Nearly, Yes, More than that';

const SETTINGS: Settings = {
  allowsubmissionsfromdate: now - 30 * DAY,
  duedate: now + 7 * DAY,
  cutoffdate: 0,
  submissiondrafts: 0,
  teamsubmission: 0,
  preventsubmissionnotingroup: 0,
  maxattempts: -1,
  attemptreopenmethod: 'none',
  requiresubmissionstatement: 0,
  submissionstatement: '<p>This is <strong>my own work</strong>, except where I name others.</p>',
  blindmarking: 0,
  revealidentities: 0,
  markingworkflow: 0,
};

const TEXT = { onlinetext: {} };
const FILES = { file: { maxfilesubmissions: '3', maxsubmissionsizebytes: '10485760', filetypeslist: '' } };
const REPORT =
  '<p>Water leaves the cell in salt water, so that the membrane comes off the wall.</p><p>Back in fresh water it returns.</p>';

interface Differences extends Partial<Omit<SchoolAssignment, 'settings'>> {
  settings?: Partial<Settings>;
}

/** By the course module. */
const ASSIGNMENTS: Record<number, Differences> = {
  101: {
    submission: { ...TEXT, ...FILES, comments: {} },
    attachments: ['report-template.docx'],
    work: [
      {
        userId: 3,
        text: REPORT,
        files: ['onion-1.png'],
        grade: 8.5,
        comment:
          '<p>A clear report, Deniz. Two things for the next one:</p><ol><li>say how long the onion lay in the salt water,</li><li>give your drawing a scale.</li></ol>',
      },
      { userId: 5, text: '<p>The cell shrinks.</p>', grade: 6 },
      { userId: 9, text: REPORT },
      { userId: 10, text: '<p>يخرج الماء من الخلية.</p>' },
    ],
  },
  130: {
    submission: { onlinetext: { wordlimitenabled: '1', wordlimit: '50' }, comments: {} },
    settings: { submissiondrafts: 1, requiresubmissionstatement: 1 },
    work: [{ userId: 9, text: '<p>A cell is the smallest thing that lives.</p>', isDraft: true }],
  },
  131: { submission: { ...TEXT, ...FILES }, settings: { duedate: now - 2 * DAY, cutoffdate: now + 2 * DAY } },
  132: {
    submission: { ...TEXT, ...FILES },
    needsWholeTeam: true,
    settings: { teamsubmission: 1, preventsubmissionnotingroup: 1, submissiondrafts: 1 },
  },
  133: {
    submission: { ...TEXT, ...FILES },
    settings: { maxattempts: 3, attemptreopenmethod: 'manual' },
    work: [
      {
        userId: 3,
        text: inTwoLanguages('<p>My first try.</p>', '<p>İlk denemem.</p>'),
        files: ['notes.txt'],
        grade: 3,
      },
    ],
  },
  134: {
    gradeInfo: {
      grade: -1,
      scale: SCALE,
      outcomes: [
        { id: '71', name: 'Speaks clearly & freely', scale: SCALE },
        { id: '72', name: 'Names sources', scale: SCALE },
      ],
    },
    work: [
      { userId: 3, text: '<p>What plants drink.</p>' },
      { userId: 5, text: '<p>Why leaves are green.</p>', grade: 3 },
    ],
  },
  135: {
    gradeInfo: { grade: 10, advancedgrading: [{ area: 'submissions', method: 'rubric' }] },
    work: [
      { userId: 3, text: REPORT, grade: 7 },
      { userId: 9, text: REPORT },
    ],
  },
  136: {
    submission: { ...TEXT, comments: {} },
    settings: { blindmarking: 1, markingworkflow: 1 },
    work: [3, 5, 9, 13].map(userId => ({ userId, text: REPORT })),
  },
  301: {
    submission: FILES,
    attachments: ['exercises.zip'],
    // Two thirds of the students have submitted, and half of these have a grade.
    work: CROWD.slice(0, 499).flatMap(({ id }, i) =>
      i % 3 ? { userId: id, files: ['solution.pdf'], ...(i % 2 && { grade: (i * 7) % 11 }) } : [],
    ),
  },
};

export function makeAssignment(cmid: number): SchoolAssignment {
  const { settings, ...more } = ASSIGNMENTS[cmid] ?? {};

  return {
    submission: TEXT,
    gradeInfo: { grade: 10, advancedgrading: [{ area: 'submissions', method: null }] },
    attachments: [],
    work: [],
    ...more,
    settings: { ...SETTINGS, ...settings },
  };
}

/** The number that graders see instead of a student's name if an assignment is anonymous. */
export function getHiddenNumber({ students }: SchoolCourse, userId: number): number {
  return students.indexOf(userId) + 301;
}

/** Returns `undefined` for other activities. */
export function getGradeInfo({ modname, cmid, settings }: SchoolModule): GradeInfo | undefined {
  return modname === 'assign'
    ? { ...makeAssignment(cmid).gradeInfo, ...(settings?.['gradeInfo'] as GradeInfo) }
    : undefined;
}

/** The settings of the plugins, as sites list them. */
export function listConfigs({ submission }: SchoolAssignment): AddonModAssignConfigRecord[] {
  const feedback = { comments: {}, file: {} };

  return [
    ...Object.entries(submission).map(([plugin, values]) => ['assignsubmission', plugin, values] as const),
    ...Object.entries(feedback).map(([plugin, values]) => ['assignfeedback', plugin, values] as const),
  ].flatMap(([subtype, plugin, values]) =>
    Object.entries({ enabled: '1', ...values }).map(([name, value]) => ({ plugin, subtype, name, value })),
  );
}
