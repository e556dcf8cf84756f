import type {
  AddonModWorkshopAssessmentRecord,
  AddonModWorkshopAssessmentsAnswer,
  AddonModWorkshopFormValue,
  AddonModWorkshopReportAssessment,
  AddonModWorkshopReportRow,
  AddonModWorkshopSubmissionRecord,
} from '../../src/addon/mod/workshop/site-functions';
import type { UserCallContext } from '../call';
import type { SchoolAssessment, SchoolDimension, SchoolWork } from '../school/workshops';
import {
  ASSESSING_GRADE,
  GRADE,
  Workshop,
  canSeeAssessment,
  getAssessingGrade,
  getGrade,
  getWorkGrade,
} from './rules';

/** Only teachers see grades and feedback before the workshop is closed. */
export function describeWork(
  work: SchoolWork,
  workshop: Workshop,
  { root, state }: UserCallContext,
): AddonModWorkshopSubmissionRecord {
  const isOpen = workshop.isTeacher || workshop.phase === 50;

  return {
    id: work.id,
    workshopid: workshop.module.instance,
    authorid: work.authorId,
    title: work.title,
    content: work.content,
    contentfiles: [],
    attachmentfiles: work.files.map(path => state.files.describe(path, root)),
    timemodified: work.modified,
    ...(isOpen && {
      published: !!work.isPublished,
      submissiongrade: getWorkGrade(work, workshop),
      submissiongradeover: work.grade ?? null,
      gradeoverby: work.graderId,
      feedbackauthor: work.feedback ?? '',
    }),
  };
}

export function describeAssessments(
  workshop: Workshop,
  context: UserCallContext,
  isWanted: (assessment: SchoolAssessment) => boolean,
): AddonModWorkshopAssessmentsAnswer {
  const found = workshop.assessments.filter(one => isWanted(one) && canSeeAssessment(one, workshop, context));

  return { assessments: found.map(one => describeAssessment(one, workshop, context)), warnings: [] };
}

export function describeAssessment(
  assessment: SchoolAssessment,
  workshop: Workshop,
  { root, state }: UserCallContext,
): AddonModWorkshopAssessmentRecord {
  const isOpen = workshop.isTeacher || workshop.phase === 50;

  return {
    id: assessment.id,
    submissionid: assessment.workId,
    reviewerid: assessment.reviewerId,
    weight: assessment.weight,
    grade: getGrade(assessment, workshop),
    feedbackauthor: assessment.feedback,
    feedbackattachmentfiles: assessment.files.map(path => state.files.describe(path, root)),
    timemodified: assessment.modified,
    ...(isOpen && {
      gradinggrade: getAssessingGrade(assessment, workshop),
      gradinggradeover: assessment.grade === undefined ? null : (100 * assessment.grade) / ASSESSING_GRADE,
      gradinggradeoverby: assessment.graderId,
      feedbackreviewer: assessment.reviewerFeedback ?? '',
    }),
  };
}

export function describeDimension(
  { description, weight, grade, answers, levels = [] }: SchoolDimension,
  index: number,
): AddonModWorkshopFormValue[] {
  const values = {
    dimensionid: index + 1,
    description,
    weight,
    grade,
    grade0: answers?.[0],
    grade1: answers?.[1],
  };

  return [
    ...Object.entries(values).map(([name, value]) => ({ name: `${name}__idx_${index}`, value })),
    ...levels.flatMap(({ id, definition, points }, place) =>
      Object.entries({ levelid: id, definition, grade: points }).map(([name, value]) => ({
        name: `${name}__idx_${index}__idx_${place}`,
        value,
      })),
    ),
  ].flatMap(({ name, value }) => (value === undefined ? [] : { name, value: String(value) }));
}

export function describeRow(userId: number, workshop: Workshop): AddonModWorkshopReportRow {
  const work = workshop.works.find(({ authorId }) => authorId === userId);
  const describe = (one: SchoolAssessment, userid: number): AddonModWorkshopReportAssessment => {
    const grade = getGrade(one, workshop);
    const assessing = getAssessingGrade(one, workshop);

    return {
      assessmentid: one.id,
      submissionid: one.workId,
      userid,
      weight: one.weight,
      grade: grade === null ? null : (grade * GRADE) / 100,
      gradinggrade: assessing === null ? null : (assessing * ASSESSING_GRADE) / 100,
      gradinggradeover: one.grade ?? null,
    };
  };

  return {
    userid: userId,
    ...(work && {
      submissionid: work.id,
      submissiontitle: work.title,
      submissionmodified: work.modified,
      submissiongrade: getWorkGrade(work, workshop),
      submissiongradeover: work.grade ?? null,
      submissiongradeoverby: work.graderId,
      submissionpublished: !!work.isPublished,
    }),
    gradinggrade: getAverageAssessing(userId, workshop),
    reviewedby: workshop.assessments
      .filter(({ workId }) => workId === work?.id)
      .map(one => describe(one, one.reviewerId)),
    reviewerof: workshop.assessments
      .filter(({ reviewerId }) => reviewerId === userId)
      .map(one => describe(one, workshop.works.find(({ id }) => id === one.workId)!.authorId)),
  };
}

export function getAverageAssessing(userId: number, workshop: Workshop): number | null {
  const grades = workshop.assessments
    .filter(({ reviewerId }) => reviewerId === userId)
    .map(one => one.grade ?? ((getAssessingGrade(one, workshop) ?? 0) * ASSESSING_GRADE) / 100);

  return grades.length && workshop.phase >= 40
    ? grades.reduce((total, grade) => total + grade, 0) / grades.length
    : null;
}
