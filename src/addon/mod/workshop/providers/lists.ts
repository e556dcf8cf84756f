import { CoreTextPlace, getActivityPlace } from '@directives/text-context';
import type { AddonModWorkshopAssessmentData, AddonModWorkshopSubmissionData } from '../records';
import type {
  AddonModWorkshopData,
  AddonModWorkshopReportAssessment,
  AddonModWorkshopReportRow,
} from '../site-functions';
import { AddonModWorkshopStoredAnswers } from './stored-answers';

// The report has other names for the same fields. Components accept both, also from templates of site plugins.

export type AddonModWorkshopAnySubmission = AddonModWorkshopSubmissionData | AddonModWorkshopReportRow;
export type AddonModWorkshopAnyAssessment = AddonModWorkshopAssessmentData | AddonModWorkshopReportAssessment;

/** An assessment in a list. Its grades are on the scale of the workshop. */
export interface AddonModWorkshopListedAssessment {
  id: number;
  submissionid: number;
  /** The user whose name is shown: the reviewer, or the author if the list contains the assessments by one reviewer. */
  userid: number;
  /** Undefined in the report. */
  reviewerid?: number;
  weight: number;
  grade?: number | string | null;
  gradinggrade?: number | string | null;
  gradinggradeover?: number | string | null;
}

export function toSubmission(
  record: AddonModWorkshopAnySubmission,
  workshopid: number,
): AddonModWorkshopSubmissionData {
  if ('id' in record) {
    return record;
  }
  const {
    userid,
    submissionid = 0,
    submissiontitle = '',
    submissionmodified,
    submissiongradeoverby,
    submissionpublished,
    ...rest
  } = record;

  return {
    ...rest,
    id: submissionid,
    workshopid,
    authorid: userid,
    title: submissiontitle,
    content: '',
    timemodified: submissionmodified || undefined,
    gradeoverby: submissiongradeoverby,
    published: submissionpublished,
  };
}

export function toListedAssessment(
  record: AddonModWorkshopAnyAssessment | AddonModWorkshopListedAssessment,
): AddonModWorkshopListedAssessment {
  if ('assessmentid' in record) {
    return { ...record, id: record.assessmentid };
  }

  return 'userid' in record ? record : { ...record, userid: record.reviewerid };
}

/** Whether it has a grade, which may be 0. Some sites also send 0 for assessments that nobody has begun. */
export function isGraded({
  grade,
  timemodified,
}: {
  grade?: number | string | null;
  timemodified?: number;
}): boolean {
  return grade !== undefined && grade !== null && grade !== '' && timemodified !== 0;
}

export function getTextContext({ coursemodule, course }: AddonModWorkshopData): CoreTextPlace {
  return getActivityPlace(AddonModWorkshopStoredAnswers.COMPONENT, coursemodule, course, true);
}
