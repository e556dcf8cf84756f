import type { CoreAttachedFile } from '@core/fileuploader/providers/fileuploader';
import type { CoreGradesMenuItem } from '@core/grades/providers/helper';
import type {
  AddonModWorkshopAssessmentRecord,
  AddonModWorkshopDimensionInfo,
  AddonModWorkshopReportAssessment,
  AddonModWorkshopSubmissionRecord,
} from './site-functions';

/** A submission as screens show it, also before the site has it. */
export interface AddonModWorkshopSubmissionData extends Omit<
  AddonModWorkshopSubmissionRecord,
  'attachmentfiles' | 'timemodified'
> {
  /** Below 0 while only the device has it. */
  id: number;
  attachmentfiles?: CoreAttachedFile[];
  /** Of the version on the site that its author saw: Unix seconds. Missing while only the device has it. */
  timemodified?: number;
  /** Whether a change waits on the device. */
  offline?: boolean;
  /** Whether its deletion waits on the device. */
  deleted?: boolean;
  /** The assessments that it has received. */
  reviewedby?: AddonModWorkshopReportAssessment[];
  /** The assessments that its author has given. */
  reviewerof?: AddonModWorkshopReportAssessment[];
}

/** An assessment as screens show it. */
export interface AddonModWorkshopAssessmentData extends Omit<
  AddonModWorkshopAssessmentRecord,
  'feedbackattachmentfiles' | 'grade' | 'gradinggrade' | 'gradinggradeover'
> {
  feedbackattachmentfiles?: CoreAttachedFile[];
  /** In percent, or as it is shown. */
  grade?: number | string | null;
  /** In percent, or as it is shown. */
  gradinggrade?: number | string | null;
  /** In percent, or as it is shown. */
  gradinggradeover?: number | string | null;
  /** Whether a change waits on the device. */
  offline?: boolean;
  submission?: AddonModWorkshopSubmissionData;
  form?: AddonModWorkshopAssessmentFormData;
}

/** A dimension of a form: an aspect, an assertion or a criterion. Sites give every value as a text. */
export interface AddonModWorkshopDimension {
  number?: string;
  /** HTML. */
  description?: string;
  dimensionid?: string;
  /** The type of its grades: the highest one, or below 0 for a scale. */
  grade?: string;
  weight?: string;
  /** HTML: the answer for which -1 stands. */
  grade0?: string;
  /** HTML: the answer for which 1 stands. */
  grade1?: string;
  /** The levels of a criterion. */
  fields?: AddonModWorkshopLevel[];
  /** What it is called on the screen. */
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

/** What somebody has given to a dimension, as the site has it. */
export interface AddonModWorkshopCurrentValues {
  gradeid?: string | number;
  grade?: string | number;
  peercomment?: string;
  chosenlevelid?: string | number;
  [name: string]: unknown;
}

/** The form of an assessment. */
export interface AddonModWorkshopAssessmentFormData {
  /** By the index of the dimension. */
  fields: AddonModWorkshopDimension[];
  /** By the index of the dimension; some may be missing. */
  current: AddonModWorkshopCurrentValues[];
  /** Only as many of the fields are dimensions. */
  dimenssionscount?: number;
  dimensionsinfo: AddonModWorkshopDimensionInfo[];
}

/** What somebody gives to a dimension, while it is edited. */
export interface AddonModWorkshopFieldValues {
  number?: string;
  peercomment?: string;
  grade?: string | number;
  chosenlevelid?: string | number;
  [name: string]: unknown;
}

/** An assessment as it leaves its form, without its files. */
export interface AddonModWorkshopAssessmentInput {
  /** HTML. */
  feedbackauthor: string;
  /** Only sent by users who can allocate submissions. */
  weight?: number;
  /** The values of the strategy, by their names and the indexes of the dimensions. */
  [name: `${string}__idx_${number}`]: string | number;
}

/** A grade in place of the calculated one. Empty, or below 0, for none. */
export type AddonModWorkshopOverride = number | string;
