import type { CoreQuestionData } from '../../src/core/question/types';

/** The values of a question's fields, by their names without prefix. */
export type SchoolAnswers = Record<string, string>;

/** A question that teachers can put into a quiz. */
export interface SchoolQuestion {
  type: string;
  /** HTML. */
  text: (fields: QuestionFields) => string;
  /** Whether the text stands among the fields, without an element of its own. */
  isBare?: boolean;
  /** The HTML below the text. */
  answer?: (fields: QuestionFields) => string;
  /** All fields with their right values. */
  right?: SchoolAnswers;
  /** A sample answer to a question that a teacher grades. */
  sample?: string;
  /** Answers that can't be graded, and the reason that is shown. */
  invalid?: { answers: SchoolAnswers; error: string };
  feedback?: string;
  /** The script of the site's own page, without its tags. */
  script?: (fields: QuestionFields) => string;
}

/** The state of a question in an attempt. */
export interface QuestionStep {
  /** The site's address. */
  root: string;
  usageId: number;
  slot: number;
  /** Questions of the type "information" have no number. */
  number?: number;
  sequence: number;
  behaviour: string;
  state: string;
  answers: SchoolAnswers;
  error?: string;
  comment?: string;
  /** Whether the answer was checked, and the user can try again. */
  isChecked?: boolean;
}

export type DrawnQuestion = Required<
  Pick<
    CoreQuestionData,
    'slot' | 'type' | 'html' | 'sequencecheck' | 'state' | 'status' | 'preferredBehaviour'
  >
> &
  Pick<CoreQuestionData, 'number'>;

/** Everything that is needed to draw the fields of a question. */
export interface QuestionFields extends QuestionStep {
  /** Whether answers can't change any more. */
  isOver: boolean;
  right: SchoolAnswers;
}
