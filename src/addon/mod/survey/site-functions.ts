import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreWSWarning } from '@providers/site-functions';

/** The site's functions for surveys. */

export const GET_SURVEYS = 'mod_survey_get_surveys_by_courses';
export const GET_QUESTIONS = 'mod_survey_get_questions';
export const VIEW_SURVEY = 'mod_survey_view_survey';

// This name is an assumption that hasn't been checked with a real site. So are its parameters.
export const SUBMIT_ANSWERS = 'mod_survey_submit_answers';

export interface AddonModSurveyRecord extends CoreCourseActivityRecord {
  /** Whether the user has answered it, which is only possible once. */
  surveydone: boolean | number;
}

export interface AddonModSurveyQuestionRecord {
  id: number;
  /** The id of the question that is the heading of its group; 0 if it has none. */
  parent: number;
  /**
   * For the heading of a group, what its questions ask for: 1 the actual state, 2 the preferred one, any other number both.
   * For a question without a group: 0 for a text field, a positive number for a choice, a negative one for no answer.
   */
  type: number;
  /** Empty, except if the question is the heading of a group. */
  multi?: string;
  /** The options, separated by commas. */
  options?: string;
  text: string;
  /** Shown below the heading of a group. */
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
  /** The typed text, or the number of the option, counted from 1. */
  value: string;
}

export interface AddonModSurveySubmitParams {
  surveyid: number;
  answers: AddonModSurveyAnswer[];
}
