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

// What the screens of assignments show, and how it comes about. `AddonModAssignSubmissionReader`,
// `AddonModAssignGradingReader` and `AddonModAssignListReader` make these records.

/** A submission, as its author or a grader sees it. */
export interface AddonModAssignSubmissionView {
  assign: AddonModAssignAssignmentRecord;
  status: AddonModAssignSubmissionStatusRecord;
  lastAttempt?: AddonModAssignAttemptRecord;
  /** That of the team, where groups hand in together; else the user's own. */
  userSubmission?: AddonModAssignSubmissionRecord;
  submissionPlugins: AddonModAssignPluginData[];

  /** Whether the viewer grades it: it was opened for a user, who is somebody else. */
  isGrading: boolean;
  /** Whether the grader doesn't learn whose it is: the site says so, and identities aren't revealed yet. */
  blindMarking: boolean;
  /** Whose it is. Absent for one's own, and where the grader doesn't learn it. */
  user?: CoreUserProfile;

  /** Whether something of it waits on the device. */
  hasOffline: boolean;
  /** Whether it waits to be submitted for grading. */
  submittedOffline: boolean;
  isSubmittedForGrading: boolean;

  // The badges. Texts are translated.
  statusTranslated: string;
  statusColor: string;
  /** Translation key. */
  gradingStatusTranslationId?: string;
  gradingColor: string;

  /** The due date or the extension, while time is left to submit: Unix seconds by the clock of the device. */
  endTime?: number;
  /**
   * What stands in place of the time that is left. Once it was submitted, how early or late that was; once the date has passed, by how
   * much. Empty without a due date.
   */
  timeRemaining: string;
  /** "earlysubmission", "latesubmission", "overdue" or empty. */
  timeRemainingClass: string;
  /** The date from which submissions are taken, while it lies ahead. */
  fromDate: string;

  /** From 1. 0 where everybody has one attempt only. */
  currentAttempt: number;
  /** The total to show where there is no limit. */
  maxAttemptsText: string;
  /** The newest of the earlier attempts, from which a new one can be made. */
  previousSubmission?: AddonModAssignSubmissionRecord;
  isPreviousAttemptEmpty: boolean;

  /**
   * Whether the viewer may change it: it is theirs, the site allows it, and they haven't submitted it on the device already.
   * Without a connection the site's word may be old: then the dates decide whether it is open.
   */
  canEdit: boolean;
  /** The names of its plugins that the app can't edit. */
  unsupportedEditPlugins: string[];
  /** Whether saving needs a statement that the site keeps for itself. */
  showErrorStatementEdit: boolean;

  /**
   * Whether the viewer may submit it for grading: the site says so or, where it can't know what is on the device, the rules
   * do and there is something in it.
   */
  canSubmit: boolean;
  /** What has to be accepted with it: HTML, empty for nothing. Where there are no drafts, the form for the edit asks that. */
  submissionStatement: string;
  /** What has to be accepted before the last attempt is copied, where that hands it in. */
  copyStatement: string;
  /** Whether submitting needs a statement that the site keeps for itself. */
  showErrorStatementSubmit: boolean;
  /** Those of the team who still have to submit. Where the grader doesn't learn who they are, the numbers for them. */
  membersToSubmit: (CoreUserProfile | number)[];
}

/** What the form for one's own submission begins with. */
export interface AddonModAssignEditView {
  assign: AddonModAssignAssignmentRecord;
  /** With all plugins of the assignment, and with the texts as they were written. */
  userSubmission: AddonModAssignSubmissionRecord & { plugins: AddonModAssignPluginData[] };
  /** What has to be accepted before it is saved, as HTML. Only where saving is submitting. */
  submissionStatement?: string;
  /** Whether it can wait on the device: it is new, or all its plugins can be edited there. Texts can if they are as written. */
  allowOffline: boolean;
  /** Whether something of it waits on the device. */
  hasOffline: boolean;
}

/** The grade and the feedback, with the form where the viewer grades. */
export interface AddonModAssignGradingView {
  /** While grading, there is always one. */
  feedback?: AddonModAssignFeedbackRecord;
  gradeInfo: {
    /** The most points. */
    grade: number;
    /** Whether the outcomes are locked in the gradebook. */
    disabled: boolean;
    outcomes: AddonModAssignOutcome[];
  };
  grade: AddonModAssignGradeForm;
  /** What the form began with. */
  originalGrades: Pick<AddonModAssignGradeForm, 'grade' | 'addAttempt' | 'applyToAll'> & {
    /** By the ids of the outcomes. */
    outcomes: Record<string, number>;
  };
  /** Whether the app can save a grade: it is given in points or on a scale, and the site takes it. */
  canSaveGrades: boolean;
  /** Whether something of it waits on the device. That is in the form. */
  hasOffline: boolean;
  /** When the work was last changed that the grade in the form is for: Unix seconds. Absent where there is none. */
  gradedUntil?: number;
  /** Translation key of the state of the marking workflow, where there is one. */
  workflowStatusTranslationId?: string;
  /** Whether the grader may grant another attempt: by hand, and while some are left. */
  allowAddAttempt: boolean;
  /** Who has graded it, where the site tells. */
  grader?: CoreUserProfile;
  /** The site's own page for grading it. */
  gradeUrl: string;
  /** What users call the activity. */
  moduleName: string;

  // What `submitGradingForm` is told besides.
  /** Counted from 0. */
  attemptNumber: number;
  /** The state of the marking workflow that the grader sees. */
  workflowState: string;
  /** When the site got the last grade that the grader knows of: of a whole team, where all of it gets the grade. */
  siteGraded: number;
  /** When the work was last changed that the grader sees: Unix seconds, 0 where nothing was handed in. */
  siteSubmitted: number;
  /** The most points, or the words of the scale. */
  outOf: string;
  /** Whether there is a grade whose feedback the site doesn't tell before its release, and that wasn't written on this device. */
  isFeedbackHidden: boolean;
  /** The grades of others in the team that wait on the device. */
  waitingInTeam: AddonModAssignOfflineGradeRecord[];
}

export interface AddonModAssignGradeForm {
  /** "simple" for points or a scale. Empty for users who don't grade. */
  method: string;
  /** Each item stands at the place of its value. The first one is for no grade. */
  scale?: CoreGradesMenuItem[];
  /** What is typed, in the user's way of writing numbers, or the value of the item of the scale. */
  grade: string | number;
  /** What it began with, which may have more decimals than are shown; -1 for none. */
  points: number;
  /** Whether the grade is locked or overridden in the gradebook. */
  disabled: boolean;
  lang: string;
  /** What the gradebook has; null for nothing. */
  gradebookGrade: string | number | null;
  applyToAll: boolean;
  addAttempt: boolean;
}

export interface AddonModAssignOutcome {
  id: string;
  name: string;
  /** Absent where it can't be graded here. */
  itemNumber?: number;
  options: CoreGradesMenuItem[];
  /** 0 for none. */
  selectedId: number;
  /** What the site has. */
  savedId: number;
  selected: string;
}

/** What the first page of an assignment shows below its description. */
export interface AddonModAssignOverview {
  /** Whether the user grades: the site then sends numbers. */
  canViewAllSubmissions: boolean;
  /** Whether the user can hand in. */
  canViewOwnSubmission: boolean;

  // For graders.
  summary?: AddonModAssignGradingSummaryRecord;
  groupInfo?: CoreGroupInfo;
  /** The group that the numbers are about; 0 for all participants. */
  group: number;
  /** The due date, while it lies ahead: Unix seconds by the clock of the device. */
  endTime?: number;
  /** What stands in its place after that. */
  timeRemaining: string;
  /** What becomes of late submissions, once the due date has passed. */
  lateSubmissions: string;
  /** Whether the numbers are those of the group: older sites only count all participants. */
  showNumbers: boolean;
  needsGradingAvalaible: boolean;
}

/** A submission in the list for graders. */
export interface AddonModAssignSubmissionRow extends Pick<
  AddonModAssignSubmissionRecord,
  'status' | 'timemodified'
> {
  /** The user to open. */
  submitid: number;
  /** The number that stands for the user, where the grader doesn't learn who it is. */
  blindid?: number;
  userfullname?: string;
  userprofileimageurl?: string;
  groupname?: string;
  /** Whether a user who needs a team is in no group, or in several. */
  noGroups: boolean;
  manyGroups: boolean;
  gradingstatus?: string;
  /** Whether a grade waits on the device. */
  hasOfflineGrade: boolean;

  // The badges.
  statusTranslated: string;
  statusColor: string;
  /** Translation key. Absent where nothing was handed in, and so nothing waits for a grade. */
  gradingStatusTranslationId?: string;
  gradingColor: string;
}

export interface AddonModAssignSubmissionList {
  assign: AddonModAssignAssignmentRecord;
  groupInfo: CoreGroupInfo;
  /** The chosen group, or the first one where that is none of those to choose. */
  groupId: number;
  /** One for each participant, by name; those without by their numbers. */
  submissions: AddonModAssignSubmissionRow[];
  /** Whether the list is complete. Some participants may be in no group that the grader sees. */
  haveAllParticipants: boolean;
}
