import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about surveys. */

export const GET_SURVEYS = 'mod_survey_get_surveys_by_courses';
export const GET_QUESTIONS = 'mod_survey_get_questions';
export const VIEW_SURVEY = 'mod_survey_view_survey';

// This name is chosen, and not verified with a site. So are its parameters.
export const SUBMIT_ANSWERS = 'mod_survey_submit_answers';

export interface AddonModSurveyRecord extends CoreCourseActivityRecord {
  /** Whether the user has answered it. That is only possible once. */
  surveydone: boolean | number;
}

export interface AddonModSurveyQuestionRecord {
  id: number;
  /** The question that heads its group; 0 for none. */
  parent: number;
  /**
   * Of one that heads a group, how those below are answered: 1 for what is so, 2 for what would be better, anything else for
   * both. Of one without a group: 0 for a text, more for a choice, less for no answer at all.
   */
  type: number;
  /** Empty, except where the question heads a group. */
  multi?: string;
  /** What can be chosen, with commas in between. */
  options?: string;
  text: string;
  /** Stands below the text of a question that heads a group. */
  intro?: string;
  required?: boolean;
}

export interface AddonModSurveyQuestionsAnswer {
  questions?: AddonModSurveyQuestionRecord[];
  warnings?: CoreWSWarning[];
}

export interface AddonModSurveyQuestionsParams {
  surveyid: number;
}

export interface AddonModSurveyAnswer {
  /** The name of the field, such as "q12". */
  key: string;
  /** What was typed, or the number of the option, counted from 1. */
  value: string;
}

export interface AddonModSurveySubmitParams {
  surveyid: number;
  answers: AddonModSurveyAnswer[];
}
