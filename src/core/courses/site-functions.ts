import type { CoreWSWarning } from '@providers/site-functions';
import type { CoreWSFile } from '@providers/ws/types';

/** What the app and a site say to each other about lists of courses. */

export const GET_USERS_COURSES = 'core_enrol_get_users_courses';
export const GET_COURSES = 'core_course_get_courses';
export const GET_COURSES_BY_FIELD = 'core_course_get_courses_by_field';
export const GET_CATEGORIES = 'core_course_get_categories';
export const GET_ENROLMENT_METHODS = 'core_enrol_get_course_enrolment_methods';
export const GET_GUEST_INFO = 'enrol_guest_get_instance_info';
export const GET_COURSES_BY_TIMELINE = 'core_course_get_enrolled_courses_by_timeline_classification';
export const GET_NAVIGATION_OPTIONS = 'core_course_get_user_navigation_options';
export const GET_ADMINISTRATION_OPTIONS = 'core_course_get_user_administration_options';
export const GET_DASHBOARD_BLOCKS = 'core_block_get_dashboard_blocks';

// These names are chosen, and not verified with a site. So are those of their parameters and answers.
export const SELF_ENROL = 'enrol_self_enrol_user';
export const SET_FAVOURITE_COURSES = 'core_course_set_favourite_courses';
export const SEARCH_COURSES = 'core_course_search_courses';

/** The warning of `SELF_ENROL` when the enrolment key is wrong, or missing. */
export const WRONG_ENROLMENT_KEY = 'wrongenrolmentkey';

/** A course as the site sends it, with what the app adds. What there is besides the id depends on the function. */
export interface CoreCoursesCourseData {
  id: number;
  fullname?: string;
  shortname?: string;
  displayname?: string;
  /** HTML. */
  summary?: string;
  /** Names the course's format, such as "topics". */
  format?: string;
  /** The number of the highlighted section, or 0. */
  marker?: number;
  category?: number;
  categoryid?: number;
  categoryname?: string;
  /** Chosen: the language that its teachers have set, such as "en". Empty for that of each user. */
  lang?: string;
  /** Unix seconds, 0 for none. */
  startdate?: number;
  /** Unix seconds, 0 for none. */
  enddate?: number;
  /** Unix seconds. */
  lastaccess?: number;
  /** Unix seconds. */
  timemodified?: number;
  /** 0: hidden from students. */
  visible?: number | boolean;
  /** 0: users don't see their grades. */
  showgrades?: number | string;
  enablecompletion?: number | boolean;
  completionusertracked?: boolean;
  completed?: boolean;
  /** 0 to 100. */
  progress?: number | null;
  isfavourite?: boolean;
  /** Whether the user has taken it out of the overview. */
  hidden?: boolean;
  /** The first one is its picture. */
  overviewfiles?: CoreWSFile[];
  contacts?: { id: number; fullname: string }[];
  /** Such as "coursedisplay": 1 for one section on each page. */
  courseformatoptions?: { name: string; value: number | string }[];
  customfields?: { name: string; shortname: string; type: string; value: string }[];
  /** The ways to get into the course, such as "self" and "guest". */
  enrollmentmethods?: string[];

  // The app adds the rest.
  courseImage?: string | false;
  /** Stands for a colour where there is no picture. */
  colorNumber?: number;
  color?: string;
  navOptions?: CoreCourseAdminOrNavOptions;
  admOptions?: CoreCourseAdminOrNavOptions;
  isEnrolled?: boolean;
  enrollment?: { name: string; icon: string }[];
}

/** What the site offers the user in a course, by name. */
export type CoreCourseAdminOrNavOptions = Record<string, boolean>;

export interface CoreCoursesOptionsAnswer {
  courses: { id: number; options?: { name: string; available: boolean }[] }[];
  warnings?: CoreWSWarning[];
}

export interface CoreCoursesByFieldAnswer {
  courses: CoreCoursesCourseData[];
  warnings?: CoreWSWarning[];
}

export interface CoreCoursesCategory {
  id: number;
  name: string;
  /** HTML. */
  description?: string;
  parent: number;
  depth?: number;
  coursecount?: number;
}

/** One way to get into a course. */
export interface CoreCoursesEnrolmentMethod {
  id: number;
  courseid: number;
  /** Such as "self" and "guest". */
  type: string;
  name: string;
  /** True, or the reason why not. */
  status: boolean | string;
}

export interface CoreCoursesGuestInfo {
  id: number;
  name: string;
  status: boolean;
  passwordrequired: boolean;
}

export interface CoreCoursesSelfEnrolParams {
  courseid: number;
  password: string;
  instanceid?: number;
}

/** A change that the site accepts or not. */
export interface CoreCoursesChangeAnswer {
  status: boolean;
  warnings?: CoreWSWarning[];
}

export interface CoreCoursesSearchParams {
  search: string;
  page: number;
  perpage: number;
}

export interface CoreCoursesSearchAnswer {
  total: number;
  courses: CoreCoursesCourseData[];
}
