/** What the app and a site say to each other about lists of courses. */

export const GET_USERS_COURSES = 'core_enrol_get_users_courses';
export const GET_COURSES = 'core_course_get_courses';
export const GET_COURSES_BY_FIELD = 'core_course_get_courses_by_field';

/** A course as the site sends it. What there is besides the id depends on the function. */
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
  /** Unix seconds, 0 for none. */
  startdate?: number;
  /** Unix seconds, 0 for none. */
  enddate?: number;
  enablecompletion?: number | boolean;
  completionusertracked?: boolean;
  /** 0 to 100. */
  progress?: number | null;
}

export interface CoreCoursesByFieldAnswer {
  courses: CoreCoursesCourseData[];
}
