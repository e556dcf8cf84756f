/** What the app and a site say to each other about learning plans and competencies. */

// These names are chosen, and not verified with a site. So are their parameters, and what their answers have beside the records.
export const GET_USER_PLANS = 'core_competency_get_user_plans';
export const GET_PLAN = 'core_competency_get_plan';
export const GET_COMPETENCY_IN_PLAN = 'core_competency_get_competency_in_plan';
export const GET_COMPETENCY_IN_COURSE = 'core_competency_get_competency_in_course';
export const GET_COMPETENCY_SUMMARY = 'core_competency_get_competency_summary';
export const GET_COURSE_COMPETENCIES = 'core_competency_get_course_competencies';

export interface AddonCompetencyUserPlansParams {
  userid: number;
}

export interface AddonCompetencyPlanParams {
  planid: number;
}

export interface AddonCompetencyInPlanParams {
  planid: number;
  competencyid: number;
}

export interface AddonCompetencyInCourseParams {
  courseid: number;
  competencyid: number;
  userid: number;
}

export interface AddonCompetencySummaryParams {
  competencyid: number;
  userid: number;
}

export interface AddonCompetencyCourseParams {
  courseid: number;
  userid: number;
}

export interface AddonCompetencyUserPlansAnswer {
  plans: AddonCompetencyPlan[];
}

export interface AddonCompetencyPlan {
  id: number;
  name: string;
  /** HTML, in the context of the owner. */
  description: string;
  /** Its owner. */
  userid: number;
  /** One of the `STATUS_…` constants of `AddonCompetencyProvider`. */
  status: number;
  /** Unix seconds; 0 for none. */
  duedate: number;
  template?: { shortname: string };
}

export interface AddonCompetencyPlanDetail {
  plan: AddonCompetencyPlan;
  competencies: AddonCompetencyPlanCompetency[];
  competencycount: number;
  proficientcompetencycount: number;
  /** From 0 to 100. */
  proficientcompetencypercentage: number;
  /** The same as the site writes it. */
  proficientcompetencypercentageformatted: string;
}

export interface AddonCompetencyPlanCompetency {
  competency: AddonCompetencyCompetency;
  usercompetency?: AddonCompetencyUserCompetency;
  /** As it was when the plan was completed. It counts in place of the other. */
  usercompetencyplan?: AddonCompetencyUserCompetency;
}

export interface AddonCompetencyCompetency {
  id: number;
  shortname: string;
  idnumber: string;
  /** HTML. */
  description: string;
}

/** How far somebody has got with a competency: at all, in a plan, or in a course. */
export interface AddonCompetencyUserCompetency {
  /** One of the `REVIEW_STATUS_…` constants of `AddonCompetencyProvider`. */
  status: number;
  proficiency?: boolean | number | null;
  /** The rating; empty for none. */
  gradename?: string;
}

/** Where a competency stands in its framework. */
export interface AddonCompetencyPath {
  framework: { id: number; name: string };
  ancestors: { id: number; name: string; last: boolean }[];
  /** Whether the current user may open the framework and its competencies. */
  showlinks: boolean;
  /** Where the pages of frameworks are. */
  pluginbaseurl: string;
  pagecontextid: number;
}

export interface AddonCompetencySummary {
  competency: AddonCompetencyCompetency;
  comppath: AddonCompetencyPath;
  hasrelatedcompetencies: boolean;
  relatedcompetencies: AddonCompetencyCompetency[];
}

export interface AddonCompetencyUserCompetencySummary {
  competency: AddonCompetencySummary;
  evidence: AddonCompetencyEvidence[];
  /** Whose competency it is. */
  userid: number;
  /** In the plan or in the course that was asked about. */
  usercompetency: AddonCompetencyUserCompetency;
  /** The activities of the course that belong to it. Missing for a plan. */
  coursemodules?: AddonCompetencyCourseModule[];
}

export interface AddonCompetencyEvidence {
  id: number;
  /** Missing where there is no evidence by a person. */
  actionuser?: { id: number; fullname: string; profileimageurl?: string };
  /** Unix seconds. */
  timemodified: number;
  gradename: string;
  description: string;
  note?: string;
}

export interface AddonCompetencyCourseCompetencies {
  competencies: AddonCompetencyCourseCompetency[];
  statistics: AddonCompetencyCourseStatistics;
  cangradecompetencies: boolean;
  canmanagecoursecompetencies: boolean;
  settings: { pushratingstouserplans: boolean };
}

export interface AddonCompetencyCourseStatistics {
  competencycount: number;
  proficientcompetencycount: number;
  /** From 0 to 100. */
  proficientcompetencypercentage: number;
  canbegradedincourse: boolean;
  canmanagecoursecompetencies: boolean;
  leastproficientcount: number;
  /** Those that most people haven't reached. */
  leastproficient: AddonCompetencyCompetency[];
}

export interface AddonCompetencyCourseCompetency {
  competency: AddonCompetencyCompetency;
  comppath: AddonCompetencyPath;
  usercompetencycourse?: AddonCompetencyUserCompetency;
  /** What happens to the competency when the course is completed. */
  ruleoutcomeoptions: { text: string; selected: boolean }[];
  coursemodules: AddonCompetencyCourseModule[];
  /** The user's plans with this competency. */
  plans?: { name: string; url: string; userid: number }[];
}

/** An activity that belongs to a competency. */
export interface AddonCompetencyCourseModule {
  /** Of the course module. */
  id: number;
  name: string;
  url: string;
  iconurl?: string;
}
