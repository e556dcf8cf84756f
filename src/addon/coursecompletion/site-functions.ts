/** The names of the function and of what it answers are chosen. */
export const GET_COURSE_COMPLETION = 'core_completion_get_course_completion_status';

export interface AddonCourseCompletionStatus {
  completed: boolean;
}

export interface AddonCourseCompletionAnswer {
  completionstatus: AddonCourseCompletionStatus;
}
