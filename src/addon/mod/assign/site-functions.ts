import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreWSWarning } from '@providers/site-functions';
import type { CoreWSFile } from '@providers/ws';

/** What the app and a site say to each other about assignments. Times are Unix seconds; 0 stands for none. */

export const VIEW_ASSIGN = 'mod_assign_view_assign';
export const VIEW_SUBMISSION_STATUS = 'mod_assign_view_submission_status';
export const VIEW_GRADING_TABLE = 'mod_assign_view_grading_table';
/** Takes a grade with its outcomes. */
export const SUBMIT_GRADING_FORM = 'mod_assign_submit_grading_form';

// These names are chosen, and not verified with a site. So are the parameters and answers of all functions.
export const GET_ASSIGNMENTS = 'mod_assign_get_assignments';
export const GET_SUBMISSIONS = 'mod_assign_get_submissions';
export const GET_SUBMISSION_STATUS = 'mod_assign_get_submission_status';
export const LIST_PARTICIPANTS = 'mod_assign_list_participants';
export const GET_USER_MAPPINGS = 'mod_assign_get_user_mappings';
export const GET_GRADES = 'mod_assign_get_grades';
export const SAVE_SUBMISSION = 'mod_assign_save_submission';
export const SUBMIT_FOR_GRADING = 'mod_assign_submit_for_grading';
/** Takes a grade without outcomes. */
export const SAVE_GRADE = 'mod_assign_save_grade';

type Flag = boolean | number;

export interface AddonModAssignAssignmentRecord extends CoreCourseActivityRecord {
  /** The id of the course module. */
  cmid: number;
  course: number;
  /** Shown below the description. */
  introattachments?: CoreWSFile[];
  allowsubmissionsfromdate: number;
  duedate: number;
  /** Submissions aren't accepted after it. */
  cutoffdate: number;
  /** Whether a submission is a draft until its author submits it for grading. */
  submissiondrafts: Flag;
  /** Whether groups hand in together. */
  teamsubmission: Flag;
  /** Whether only those can submit who are in exactly one group. */
  preventsubmissionnotingroup: Flag;
  /** -1 for any number. */
  maxattempts: number;
  /** "none", "manual", or another word of the site. */
  attemptreopenmethod: string;
  configs: AddonModAssignConfigRecord[];
  /** Whether students have to accept the statement below when they submit. */
  requiresubmissionstatement?: Flag;
  /** HTML. Sites may require a statement, and keep its text for themselves. */
  submissionstatement?: string;
  /** Whether graders don't know whose submission they see. */
  blindmarking?: Flag;
  /** Whether blind marking has ended. */
  revealidentities?: Flag;
  /** Whether grades have a state, and are shown once they are released. */
  markingworkflow?: Flag;
}

/** A setting of a plugin in one assignment. */
export interface AddonModAssignConfigRecord {
  /** The type of the plugin, such as "onlinetext". */
  plugin: string;
  subtype: AddonModAssignPluginSubtype;
  name: string;
  value: string;
}

export type AddonModAssignPluginSubtype = 'assignsubmission' | 'assignfeedback';

/** A part of a submission or of a feedback. */
export interface AddonModAssignPluginData {
  /** The kind of plugin, such as "onlinetext" or "file": the key of its handler. */
  type: string;
  name?: string;
  fileareas?: { area: string; files?: CoreWSFile[] }[];
  editorfields?: {
    name: string;
    description?: string;
    /** HTML. */
    text: string;
    format?: number;
  }[];
  /** The app adds it: whether the texts are as they were written. For the screen, sites change them. */
  isAsWritten?: boolean;
}

export interface AddonModAssignSubmissionRecord {
  id: number;
  /** 0 for that of a team. */
  userid: number;
  /** 0 for the first. */
  attemptnumber: number;
  timecreated: number;
  timemodified: number;
  /** "new", "reopened", "draft" or "submitted". */
  status: string;
  /** 0 for none. */
  groupid: number;
  plugins?: AddonModAssignPluginData[];
  /** Told of those of all participants. */
  gradingstatus?: string;
}

export interface AddonModAssignAttemptRecord {
  submission?: AddonModAssignSubmissionRecord;
  teamsubmission?: AddonModAssignSubmissionRecord;
  /** The group for which the user submits; 0 or absent for none. */
  submissiongroup?: number;
  /** The app adds it. */
  submissiongroupname?: string;
  /** The users of the team who still have to submit. */
  submissiongroupmemberswhoneedtosubmit?: number[];
  /** The ids of the user's groups. */
  usergroups?: number[];
  /** Whether the assignment takes submissions at all. */
  submissionsenabled: Flag;
  locked: Flag;
  /** Whether the user may change the submission now. */
  canedit: Flag;
  /** Whether its owner may still change it after it was submitted. */
  caneditowner?: Flag;
  /** Whether the user may submit it for grading now. */
  cansubmit: Flag;
  extensionduedate?: number;
  /** Whether the viewer doesn't learn whose submission it is. */
  blindmarking?: Flag;
  /** "graded", "notgraded", or a state of the marking workflow. */
  gradingstatus?: string;
}

export interface AddonModAssignFeedbackRecord {
  /** The grade as the site keeps it. Absent until there is one. */
  grade?: AddonModAssignGradeRecord;
  /** HTML. */
  gradefordisplay?: string;
  gradeddate?: number;
  /** The app adds it: whether there is more to the grade than fits in a line, such as a rubric. */
  advancedgrade?: boolean;
  plugins?: AddonModAssignPluginData[];
}

export interface AddonModAssignGradeRecord {
  id: number;
  userid: number;
  attemptnumber: number;
  timecreated: number;
  timemodified: number;
  /** The id of the grader; 0 or absent where the site doesn't tell. */
  grader?: number;
  /** A number with decimals; -1 or empty for none. The place in the scale, from 1, where there is one. */
  grade: string | null;
}

export interface AddonModAssignPreviousAttemptRecord {
  attemptnumber: number;
  submission?: AddonModAssignSubmissionRecord;
  grade?: AddonModAssignGradeRecord;
  feedbackplugins?: AddonModAssignPluginData[];
}

/** Numbers of one group, or of all participants. */
export interface AddonModAssignGradingSummaryRecord {
  participantcount: number;
  submissiondraftscount: number;
  submissionssubmittedcount: number;
  submissionsneedgradingcount: number;
  submissionsenabled: Flag;
  /** Empty, "warnrequired" or "warnoptional". */
  warnofungroupedusers?: string;
}

/** What a site tells of one user's submission. */
export interface AddonModAssignSubmissionStatusRecord {
  /** Absent for users who can't submit. */
  lastattempt?: AddonModAssignAttemptRecord;
  /** That to the last attempt. Absent until it is graded, and the student may see it. */
  feedback?: AddonModAssignFeedbackRecord;
  previousattempts?: AddonModAssignPreviousAttemptRecord[];
  /** Only for graders. */
  gradingsummary?: AddonModAssignGradingSummaryRecord;
  warnings?: CoreWSWarning[];
}

export interface AddonModAssignParticipantRecord {
  /** The user. */
  id: number;
  /** Absent where the site hides who it is. */
  fullname?: string;
  profileimageurl?: string;
  /** The team; 0 or absent for none. */
  groupid?: number;
  groupname?: string;
  /** The ids of all groups of the user, where teams hand in. */
  groups?: number[];
  /** Whether there is a submission that was submitted for grading. */
  submitted: Flag;
  /** Whether that is newer than the grade. Older sites don't tell. */
  requiregrading?: Flag;
  grantedextension?: Flag;
}

/** The number that stands for a participant while graders don't learn who it is. */
export interface AddonModAssignUserMappingRecord {
  id: number;
  userid: number;
}

export interface AddonModAssignGetAssignmentsAnswer {
  courses: { id: number; assignments: AddonModAssignAssignmentRecord[] }[];
  warnings?: CoreWSWarning[];
}

export interface AddonModAssignAssignmentsParams {
  assignmentids: number[];
}

export interface AddonModAssignSubmissionsAnswer {
  assignments: { assignmentid: number; submissions: AddonModAssignSubmissionRecord[] }[];
  warnings?: CoreWSWarning[];
}

export interface AddonModAssignUserMappingsAnswer {
  assignments: { assignmentid: number; mappings: AddonModAssignUserMappingRecord[] }[];
  warnings?: CoreWSWarning[];
}

export interface AddonModAssignGradesAnswer {
  assignments: { assignmentid: number; grades: AddonModAssignGradeRecord[] }[];
  warnings?: CoreWSWarning[];
}

export interface AddonModAssignSubmissionStatusParams {
  assignid: number;
  userid: number;
  /** The group that the numbers for graders are about. Older sites don't know it. */
  groupid?: number;
}

export interface AddonModAssignParticipantsParams {
  assignid: number;
  /** 0 for all participants. */
  groupid: number;
  /** Part of a name. */
  filter: string;
}

/** Values by the names of the fields of the site's own form, such as "onlinetext_editor". */
export type AddonModAssignSavePluginData = Record<string, any>;

export interface AddonModAssignSaveSubmissionParams {
  assignmentid: number;
  plugindata: AddonModAssignSavePluginData;
}

export interface AddonModAssignSubmitForGradingParams {
  assignmentid: number;
  acceptsubmissionstatement: number;
}

export interface AddonModAssignSaveGradeParams {
  assignmentid: number;
  userid: number;
  /** -1 for no grade. */
  grade: number;
  /** -1 for the last attempt. */
  attemptnumber: number;
  addattempt: number;
  workflowstate: string;
  applytoall: number;
  plugindata: AddonModAssignSavePluginData;
}

export interface AddonModAssignSubmitGradingFormParams {
  assignmentid: number;
  userid: number;
  /** JSON text of the fields of the site's own form, as its page would send them. */
  jsonformdata: string;
}
