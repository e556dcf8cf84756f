import type {
  AddonModWorkshopAccessData,
  AddonModWorkshopData,
} from '../../src/addon/mod/workshop/site-functions';
import { Refusal, UserCallContext } from '../call';
import { findAllowed, isTeacher } from '../rights';
import type { SchoolCourse, SchoolModule } from '../school/courses';
import { makeLargeWorkshop } from '../school/large';
import {
  SchoolAssessment,
  SchoolDimension,
  SchoolWork,
  SchoolWorkshop,
  WORKSHOP_SCALE,
  makeWorkshops,
} from '../school/workshops';
import { activityState } from '../state';

const getWorkshops = activityState(({ controls }) => {
  const workshops = makeWorkshops();
  const closed = workshops.find(({ phase }) => phase === 50)!;

  return controls.isLarge ? [...workshops, makeLargeWorkshop(closed)] : workshops;
});

/** The highest grades of every workshop, for a submission and for assessing. */
export const GRADE = 80;
export const ASSESSING_GRADE = 20;

/** A workshop with what depends on the user. */
export interface Workshop extends SchoolWorkshop {
  module: SchoolModule;
  course: SchoolCourse;
  isTeacher: boolean;
}

export function findByModule(cmid: number, { state, user }: UserCallContext): Workshop | undefined {
  const workshop = getWorkshops(state).find(one => one.cmid === cmid);
  const place = state.findModule(cmid);

  return (
    workshop &&
    place && {
      ...workshop,
      ...place,
      ...state.getNewSettings(cmid, user.id),
      isTeacher: isTeacher(place.course, { user }),
    }
  );
}

export function findWorkshop(instance: string, context: UserCallContext): Workshop {
  return findAllowed(context.state, state =>
    getWorkshops(state)
      .map(({ cmid }) => findByModule(cmid, { ...context, state }))
      .find(one => one?.module.instance === Number(instance)),
  );
}

export function findWork(id: string, context: UserCallContext): { workshop: Workshop; work: SchoolWork } {
  const found = findIn(context, workshop => workshop.works.find(work => work.id === Number(id)));
  if (!found || !canSeeWork(found.item, found.workshop, context)) {
    throw new Refusal('invalidsubmission', 'This submission does not exist.');
  }

  return { workshop: found.workshop, work: found.item };
}

export function findAssessment(
  id: string,
  context: UserCallContext,
): { workshop: Workshop; assessment: SchoolAssessment } {
  const found = findIn(context, workshop => workshop.assessments.find(one => one.id === Number(id)));
  if (!found || !canSeeAssessment(found.item, found.workshop, context)) {
    throw new Refusal('invalidassessment', 'This assessment does not exist.');
  }

  return { workshop: found.workshop, assessment: found.item };
}

export function canSeeWork(
  { id, authorId, isPublished }: SchoolWork,
  { phase, assessments, isTeacher }: Workshop,
  { user }: UserCallContext,
): boolean {
  return (
    isTeacher ||
    authorId === user.id ||
    (phase === 50 && !!isPublished) ||
    (phase >= 30 && assessments.some(({ workId, reviewerId }) => workId === id && reviewerId === user.id))
  );
}

/** Authors see the assessments of their work when the workshop is closed. */
export function canSeeAssessment(
  { workId, reviewerId }: SchoolAssessment,
  { phase, works, isTeacher }: Workshop,
  { user }: UserCallContext,
): boolean {
  const isAuthor = works.some(({ id, authorId }) => id === workId && authorId === user.id);

  return isTeacher || (phase >= 30 && reviewerId === user.id) || (phase === 50 && isAuthor);
}

export function describeAccess(workshop: Workshop, { user }: UserCallContext): AddonModWorkshopAccessData {
  const { phase, works, isTeacher, examples } = workshop;
  const isOpen = phase === 20 && !isTeacher && examples !== 1;
  const hasWork = works.some(({ authorId }) => authorId === user.id);

  return {
    canswitchphase: isTeacher,
    cansubmit: !isTeacher,
    canmanageexamples: isTeacher,
    canviewallsubmissions: isTeacher,
    canallocate: isTeacher,
    canoverridegrades: isTeacher,
    canpublishsubmissions: isTeacher,
    // Also true for authors who have submitted: it only depends on the phase and its dates.
    creatingsubmissionallowed: isOpen,
    modifyingsubmissionallowed: isOpen && hasWork,
    assessingallowed: phase === 30,
    warnings: [],
  };
}

/** Describes the settings of a workshop. */
export function describeWorkshop({
  phase,
  strategy,
  text,
  attachments,
  feedback,
  examples,
}: SchoolWorkshop): Omit<AddonModWorkshopData, 'id' | 'name' | 'course' | 'coursemodule'> {
  return {
    phase,
    strategy,
    grade: GRADE,
    gradinggrade: ASSESSING_GRADE,
    gradedecimals: 1,
    useexamples: examples !== undefined,
    examplesmode: examples ?? 0,
    instructauthors: '<p>Write what you have found out, and add a picture.</p>',
    instructreviewers: '<p>Be <strong>kind</strong>, and be exact.</p>',
    conclusion: '<p>Thank you for all that you have read, and written.</p>',
    submissiontypetext: text,
    submissiontypefile: attachments,
    maxbytes: 1024 * 1024,
    nattachments: 3,
    submissionfiletypes: '',
    overallfeedbackmode: feedback,
    overallfeedbackfiles: 2,
    overallfeedbackmaxbytes: 1024 * 1024,
  };
}

/** The grade of an assessment, as a percentage; null before the assessment. */
export function getGrade(
  { values, modified }: SchoolAssessment,
  { dimensions }: SchoolWorkshop,
): number | null {
  if (!modified) {
    return null;
  }
  const weights = dimensions.map(({ weight = 1 }) => weight);
  const parts = dimensions.map((dimension, i) => getPart(dimension, values, i) * weights[i]);

  return (100 * sum(parts)) / sum(weights);
}

/** The grade of a submission, calculated from its assessments. */
export function getWorkGrade({ id }: SchoolWork, workshop: SchoolWorkshop): number | null {
  const graded = workshop.assessments.filter(({ workId, modified }) => workId === id && modified);
  const total = sum(graded.map(one => one.weight * getGrade(one, workshop)!));

  return graded.length ? (total * GRADE) / 100 / (sum(graded.map(({ weight }) => weight)) || 1) : null;
}

/** The grade for assessing, as a percentage. */
export function getAssessingGrade({ modified }: SchoolAssessment, { phase }: SchoolWorkshop): number | null {
  return modified && phase >= 40 ? 90 : null;
}

function getPart(
  { grade, answers, levels }: SchoolDimension,
  values: Record<string, string>,
  index: number,
): number {
  const given = Number(values[`grade__idx_${index}`] ?? 0);
  if (levels) {
    const level = levels.find(({ id }) => id === Number(values[`chosenlevelid__idx_${index}`]));

    return (level?.points ?? 0) / Math.max(...levels.map(({ points }) => points));
  }
  if (answers) {
    return given === 1 ? 1 : 0;
  }
  const highest = grade && grade < 0 ? WORKSHOP_SCALE.split(',').length : grade;

  return highest ? given / highest : 1;
}

function findIn<T>(
  context: UserCallContext,
  find: (workshop: Workshop) => T | undefined,
): { workshop: Workshop; item: T } | undefined {
  for (const { cmid } of getWorkshops(context.state)) {
    const workshop = findByModule(cmid, context);
    const item = workshop && find(workshop);
    if (item) {
      return { workshop, item };
    }
  }

  return undefined;
}

function sum(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
