import type { CoreGradesMenuItem } from '@core/grades/providers/helper';
import type { CoreUserProfile } from '@core/user/providers/user';
import type { CoreGroupInfo } from '@providers/groups';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignAttemptRecord,
  AddonModAssignFeedbackRecord,
  AddonModAssignGradingSummaryRecord,
  AddonModAssignPluginData,
  AddonModAssignSubmissionRecord,
  AddonModAssignSubmissionStatusRecord,
} from '../site-functions';
import type { AddonModAssignOfflineGradeRecord } from './offline';

// The data for the pages of assignments, and how it is determined. Created by `AddonModAssignSubmissionReader`,
// `AddonModAssignGradingReader` and `AddonModAssignListReader`.

/** A submission as seen by its author or a grader. */
export interface AddonModAssignSubmissionView {
  assign: AddonModAssignAssignmentRecord;
  status: AddonModAssignSubmissionStatusRecord;
  lastAttempt?: AddonModAssignAttemptRecord;
  /** The submission of the team if groups submit together, otherwise the user's own. */
  userSubmission?: AddonModAssignSubmissionRecord;

  /** Whether the current user grades it: the page was opened for another user. */
  isGrading: boolean;
  /**
   * Whether the user's identity is hidden from the grader: blind marking is enabled, and identities aren't revealed yet.
   */
  blindMarking: boolean;
  /** The user of the submission. Undefined for the current user, and if the identity is hidden. */
  user?: CoreUserProfile;

  /** Whether there are unsent changes. */
  hasOffline: boolean;
  isSubmittedForGrading: boolean;

  // The badges. Texts are translated.
  statusTranslated: string;
  statusColor: string;
  /** Translation key. */
  gradingStatusTranslationId?: string;
  gradingColor: string;

  /**
   * The due date or the extension, if it is in the future and nothing was submitted: Unix seconds by the device's clock.
   */
  endTime?: number;
  /**
   * Shown instead of the remaining time: after submitting, how early or late that was; after the due date, how long it
   * has passed. Empty without a due date.
   */
  timeRemaining: string;
  /** "earlysubmission", "latesubmission", "overdue" or empty. */
  timeRemainingClass: string;
  /** The start date of submissions, if it is in the future. */
  fromDate: string;

  /** Starts at 1. 0 if only one attempt is allowed. */
  currentAttempt: number;
  /** The text for the maximum if there is no limit. */
  maxAttemptsText: string;
  /** Whether there is no content of an earlier attempt to copy. */
  isPreviousAttemptEmpty: boolean;

  /**
   * Whether the current user may change it: it is their own, the site allows it, and it wasn't submitted on the device.
   * Offline, the site's answer may be outdated, so the dates decide whether it is open.
   */
  canEdit: boolean;
  /** The names of its plugins that the app can't edit. */
  unsupportedEditPlugins: string[];
  /** Whether saving requires a statement whose text the site doesn't return. */
  showErrorStatementEdit: boolean;

  /**
   * Whether the current user may submit it for grading: the site allows it or, if there are unsent changes, the rules
   * allow it and it isn't empty.
   */
  canSubmit: boolean;
  /**
   * The statement that must be accepted when submitting: HTML, empty for none. If there are no drafts, the edit form
   * contains it.
   */
  submissionStatement: string;
  /** The statement that must be accepted before copying the last attempt, if that also submits it. */
  copyStatement: string;
  /** Whether submitting requires a statement whose text the site doesn't return. */
  showErrorStatementSubmit: boolean;
  /** The team members who still have to submit. If their identities are hidden, their numbers. */
  membersToSubmit: (CoreUserProfile | number)[];
}

/** The data for the form of the user's own submission. */
export interface AddonModAssignEditView {
  assign: AddonModAssignAssignmentRecord;
  /** Includes all plugins of the assignment, and the texts without filters applied. */
  userSubmission: AddonModAssignSubmissionRecord & { plugins: AddonModAssignPluginData[] };
  /** The statement that must be accepted before saving, as HTML. Only set if saving also submits it. */
  submissionStatement?: string;
  /**
   * Whether it can be stored on the device: it is new, or all its plugins can be edited offline. Texts can be edited if
   * they are unfiltered.
   */
  allowOffline: boolean;
  /** Whether there are unsent changes. */
  hasOffline: boolean;
}

/** The grade and the feedback, with the data of the form if the current user is the grader. */
export interface AddonModAssignGradingView {
  /** Always set for graders. */
  feedback?: AddonModAssignFeedbackRecord;
  gradeInfo: {
    /** The maximum points. */
    grade: number;
    /** Whether the outcomes are locked in the gradebook. */
    disabled: boolean;
    outcomes: AddonModAssignOutcome[];
  };
  grade: AddonModAssignGradeForm;
  /** The initial values of the form. */
  originalGrades: Pick<AddonModAssignGradeForm, 'grade' | 'addAttempt' | 'applyToAll'> & {
    /** By outcome id. */
    outcomes: Record<string, number>;
  };
  /** Whether the app can save a grade: it consists of points or uses a scale, and the site has the functions. */
  canSaveGrades: boolean;
  /** Whether there is an unsent grade, which is shown in the form. */
  hasOffline: boolean;
  /**
   * The time of the last change of the submission that the grade in the form was given for: Unix seconds. Undefined if
   * there is none.
   */
  gradedUntil?: number;
  /** Translation key of the state in the marking workflow, if there is one. */
  workflowStatusTranslationId?: string;
  /** Whether the grader may allow another attempt: manually, and only if the maximum isn't reached. */
  allowAddAttempt: boolean;
  /** The grader, if the site returns it. */
  grader?: CoreUserProfile;
  /** The site's own page for grading it. */
  gradeUrl: string;
  /** The name of the activity type for the user. */
  moduleName: string;

  // Further arguments of `submitGradingForm`.
  /** Starts at 0. */
  attemptNumber: number;
  /** The state in the marking workflow that the grader sees. */
  workflowState: string;
  /** The time of the site's last grade that the grader knows about; for the whole team, if the grade applies to it. */
  siteGraded: number;
  /** The time of the last change of the submission that the grader sees: Unix seconds, 0 if there is none. */
  siteSubmitted: number;
  /** The maximum points, or the options of the scale. */
  outOf: string;
  /**
   * Whether there is a grade whose feedback the site doesn't return before its release, and which wasn't written on this
   * device.
   */
  isFeedbackHidden: boolean;
  /** The unsent grades of the other team members. */
  waitingInTeam: AddonModAssignOfflineGradeRecord[];
}

export interface AddonModAssignGradeForm {
  /** "simple" for points or a scale. Empty for users who aren't graders. */
  method: string;
  /** The index of each item is its value. The first one means "no grade". */
  scale?: CoreGradesMenuItem[];
  /** The entered text, in the number format of the user's language, or the value of the scale's option. */
  grade: string | number;
  /** The initial points, which may have more decimals than are shown; -1 for none. */
  points: number;
  /** Whether the grade is locked or overridden in the gradebook. */
  disabled: boolean;
  lang: string;
  /** The grade in the gradebook; null if there is none. */
  gradebookGrade: string | number | null;
  applyToAll: boolean;
  addAttempt: boolean;
}

export interface AddonModAssignOutcome {
  id: string;
  name: string;
  /** Undefined if it can't be graded here. */
  itemNumber?: number;
  options: CoreGradesMenuItem[];
  /** 0 for none. */
  selectedId: number;
  /** The value on the site. */
  savedId: number;
  selected: string;
}

/** The data for the assignment's main page, below its description. */
export interface AddonModAssignOverview {
  /** Whether the user is a grader: the site then returns statistics. */
  canViewAllSubmissions: boolean;
  /** Whether the user can hand in. */
  canViewOwnSubmission: boolean;

  // For graders.
  summary?: AddonModAssignGradingSummaryRecord;
  groupInfo?: CoreGroupInfo;
  /** The group of the statistics; 0 for all participants. */
  group: number;
  /** The due date, if it is in the future: Unix seconds by the device's clock. */
  endTime?: number;
  /** Shown instead of the remaining time after the due date. */
  timeRemaining: string;
  /** Explains whether late submissions are accepted, after the due date. */
  lateSubmissions: string;
  /** Whether the statistics are for the group: older sites only return those for all participants. */
  showNumbers: boolean;
  needsGradingAvalaible: boolean;
}

/** A submission in the list for graders. */
export interface AddonModAssignSubmissionRow extends Pick<
  AddonModAssignSubmissionRecord,
  'gradingstatus' | 'status' | 'timemodified'
> {
  /** The id of the user to open. */
  submitid: number;
  /** The number that is shown instead of the user, if the grader may not see the name. */
  blindid?: number;
  userfullname?: string;
  userprofileimageurl?: string;
  groupname?: string;
  /** Whether a user who needs a team is in no group, or in several. */
  noGroups: boolean;
  manyGroups: boolean;
  /** Whether there is an unsent grade. */
  hasOfflineGrade: boolean;

  // The badges.
  statusTranslated: string;
  statusColor: string;
  /** Translation key. Undefined if nothing was submitted, so no grade is expected. */
  gradingStatusTranslationId?: string;
  gradingColor: string;
}

export interface AddonModAssignSubmissionList {
  assign: AddonModAssignAssignmentRecord;
  groupInfo: CoreGroupInfo;
  /** The id of the chosen group, or of the first one if the chosen one isn't available. */
  groupId: number;
  /** One row for each participant, sorted by name; those with hidden identities by number. */
  submissions: AddonModAssignSubmissionRow[];
  /** Whether the list is complete. Some participants may be in no group that the grader can see. */
  haveAllParticipants: boolean;
}
