import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about grades. */

export const VIEW_USER_REPORT = 'gradereport_user_view_grade_report';
export const VIEW_OVERVIEW_REPORT = 'gradereport_overview_view_grade_report';
export const GET_COURSES_GRADES = 'gradereport_overview_get_course_grades';
export const GET_GRADE_ITEMS = 'gradereport_user_get_grade_items';

// This name is chosen, and not verified with a site. So are the parameters and answers of all functions that read.
export const GET_GRADES_TABLE = 'gradereport_user_get_grades_table';

export interface CoreGradesTableParams {
  courseid: number;
  userid: number;
}

export interface CoreGradesItemsParams extends CoreGradesTableParams {
  /** 0 for all groups. */
  groupid: number;
}

export interface CoreGradesTableAnswer {
  tables: CoreGradesTable[];
  warnings?: CoreWSWarning[];
}

/** The grades of a user in a course, as the site's own report shows them. */
export interface CoreGradesTable {
  courseid: number;
  userid: number;
  /** How many columns the names of items take, with those of the categories around them. */
  maxdepth?: number;
  tabledata: CoreGradesTableRow[];
}

/** A row has only the columns that the site shows for it. */
export type CoreGradesTableRow = Partial<Record<CoreGradesTableColumn, CoreGradesTableCell>>;

export type CoreGradesTableColumn = 'itemname' | 'leader' | CoreGradesFigure;

export type CoreGradesFigure =
  | 'average'
  | 'contributiontocoursetotal'
  | 'feedback'
  | 'grade'
  | 'lettergrade'
  | 'percentage'
  | 'range'
  | 'rank'
  | 'weight';

export interface CoreGradesTableCell {
  /** HTML. */
  content?: number | string | null;
  class?: string;
  /** That of a name is made of three parts, as in "row_45_3". The second one is the id of the grade item. */
  id?: string;
  colspan?: number;
  rowspan?: number;
}

export interface CoreGradesItemsAnswer {
  usergrades: { courseid: number; userid: number; gradeitems: CoreGradesGradeItem[] }[];
  warnings?: CoreWSWarning[];
}

/** Something that is graded. An activity has one for its grade, and one for each of its outcomes. */
export interface CoreGradesGradeItem {
  id: number;
  itemname: string;
  itemtype?: string;
  itemmodule?: string;
  iteminstance?: number;
  /** 0 for the grade of an activity, others for its outcomes. */
  itemnumber?: number;
  categoryid?: number;
  outcomeid?: number;
  scaleid?: number;
  /** The course module. */
  cmid?: number;
  weightformatted?: string;
  graderaw?: number;
  /** Unix seconds. */
  gradedategraded?: number;
  gradehiddenbydate?: boolean;
  gradeishidden?: boolean;
  gradeislocked?: boolean;
  gradeisoverridden?: boolean;
  gradeformatted?: string;
  grademin?: number;
  grademax?: number;
  rangeformatted?: string;
  percentageformatted?: string;
  lettergradeformatted?: string;
  rank?: number;
  averageformatted?: string;
  /** HTML. */
  feedback?: string;
}

export interface CoreGradesCoursesAnswer {
  grades: CoreGradesCourseGrade[];
  warnings?: CoreWSWarning[];
}

/** What a user has reached in a course. */
export interface CoreGradesCourseGrade {
  courseid: number;
  /** As it is shown. */
  grade: string;

  /** The app adds it. */
  courseFullName?: string;
}

export interface CoreGradesViewAnswer {
  status: boolean;
  warnings?: CoreWSWarning[];
}
