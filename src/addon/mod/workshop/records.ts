import type { CoreAttachedFile } from '@core/fileuploader/providers/fileuploader';
import type { CoreGradesMenuItem } from '@core/grades/providers/helper';
import type {
  AddonModWorkshopAssessmentRecord,
  AddonModWorkshopDimensionInfo,
  AddonModWorkshopReportAssessment,
  AddonModWorkshopSubmissionRecord,
} from './site-functions';

/** A submission for the screen. It may be only on the device. */
export interface AddonModWorkshopSubmissionData extends Omit<
  AddonModWorkshopSubmissionRecord,
  'attachmentfiles' | 'timemodified'
> {
  /** Negative if it is only on the device. */
  id: number;
  attachmentfiles?: CoreAttachedFile[];
  /** When the version that the author has seen was saved on the site, in Unix seconds. Undefined if it is only on the device. */
  timemodified?: number;
  /** Whether it has unsent changes. */
  offline?: boolean;
  /** Whether its deletion is unsent. */
  deleted?: boolean;
  /** The assessments that it has received. */
  reviewedby?: AddonModWorkshopReportAssessment[];
  /** The assessments that its author has given. */
  reviewerof?: AddonModWorkshopReportAssessment[];
}

/** An assessment for the screen. */
export interface AddonModWorkshopAssessmentData extends Omit<
  AddonModWorkshopAssessmentRecord,
  'feedbackattachmentfiles' | 'grade' | 'gradinggrade' | 'gradinggradeover'
> {
  feedbackattachmentfiles?: CoreAttachedFile[];
  /** A percentage, or the formatted grade. */
  grade?: number | string | null;
  /** A percentage, or the formatted grade. */
  gradinggrade?: number | string | null;
  /** A percentage, or the formatted grade. */
  gradinggradeover?: number | string | null;
  /** Whether it has unsent changes. */
  offline?: boolean;
  submission?: AddonModWorkshopSubmissionData;
  form?: AddonModWorkshopAssessmentFormData;
}

/** A dimension of a form: an aspect, an assertion or a criterion. Sites return all values as texts. */
export interface AddonModWorkshopDimension {
  number?: string;
  /** HTML. */
  description?: string;
  dimensionid?: string;
  /** The highest grade, or a negative number for a scale. */
  grade?: string;
  weight?: string;
  /** HTML. The answer with the value -1. */
  grade0?: string;
  /** HTML. The answer with the value 1. */
  grade1?: string;
  /** The levels of a criterion. */
  fields?: AddonModWorkshopLevel[];
  /** The title on the screen. */
  dimtitle?: string;
  /** The grades to choose from. */
  grades?: CoreGradesMenuItem[];
  /** Plugins may add others. */
  [name: string]: unknown;
}

export interface AddonModWorkshopLevel {
  levelid?: string;
  /** HTML. */
  definition?: string;
  grade?: string;
  [name: string]: unknown;
}

/** The values of a dimension on the site. */
export interface AddonModWorkshopCurrentValues {
  gradeid?: string | number;
  grade?: string | number;
  peercomment?: string;
  chosenlevelid?: string | number;
  [name: string]: unknown;
}

export interface AddonModWorkshopAssessmentFormData {
  /** By the index of the dimension. */
  fields: AddonModWorkshopDimension[];
  /** By the index of the dimension; some may be missing. */
  current: AddonModWorkshopCurrentValues[];
  /** The number of dimensions. Further fields are none. */
  dimenssionscount?: number;
  dimensionsinfo: AddonModWorkshopDimensionInfo[];
}

/** The values of a dimension while it is edited. */
export interface AddonModWorkshopFieldValues {
  number?: string;
  peercomment?: string;
  grade?: string | number;
  chosenlevelid?: string | number;
  [name: string]: unknown;
}

/** An assessment from the form, without its files. */
export interface AddonModWorkshopAssessmentInput {
  /** HTML. */
  feedbackauthor: string;
  /** Only sent by users who can allocate submissions. */
  weight?: number;
  /** The values of the strategy, by their names and the indexes of the dimensions. */
  [name: `${string}__idx_${number}`]: string | number;
}

/** A grade that replaces the calculated one. Empty or negative if there is none. */
export type AddonModWorkshopOverride = number | string;
