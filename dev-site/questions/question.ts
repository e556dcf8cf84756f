import type { CoreQuestionData } from '../../src/core/question/types';

/** What the fields of a question hold, by their names without prefix. */
export type SchoolAnswers = Record<string, string>;

/** A question that teachers can put into a quiz. */
export interface SchoolQuestion {
  type: string;
  /** HTML. */
  text: (fields: QuestionFields) => string;
  /** Whether the text stands among the fields, and in no element of its own. */
  isBare?: boolean;
  /** What stands below the text, as HTML. */
  answer?: (fields: QuestionFields) => string;
  /** All fields with what is right. */
  right?: SchoolAnswers;
  /** What a student has written where a teacher grades it. */
  sample?: string;
  /** Answers that can't be graded, and the reason that is shown. */
  invalid?: { answers: SchoolAnswers; error: string };
  feedback?: string;
  /** The call by which the site's own page begins, without its tags. */
  script?: (fields: QuestionFields) => string;
}

/** How far a question of an attempt is. */
export interface QuestionStep {
  /** The site's address. */
  root: string;
  usageId: number;
  slot: number;
  /** Information has none. */
  number?: number;
  sequence: number;
  behaviour: string;
  state: string;
  answers: SchoolAnswers;
  error?: string;
  comment?: string;
  /** Whether the answer was checked, and the question waits for another try. */
  isChecked?: boolean;
}

export type DrawnQuestion = Required<
  Pick<
    CoreQuestionData,
    'slot' | 'type' | 'html' | 'sequencecheck' | 'state' | 'status' | 'preferredBehaviour'
  >
> &
  Pick<CoreQuestionData, 'number'>;

/** Draws the fields of a question at one step of its way. */
export interface QuestionFields extends QuestionStep {
  /** Whether answers can't change any more. */
  isOver: boolean;
  right: SchoolAnswers;
}
