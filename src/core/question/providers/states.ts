/** The state of a question in an attempt. It is either active or finished. */
export interface CoreQuestionState {
  name: string;
  /** Style class. */
  class: string;
  status: string;
  /** Whether the answers can still be changed. */
  active: boolean;
  finished: boolean;
}

export const STATES: Readonly<Record<string, CoreQuestionState>> = {
  todo: active('todo', 'notyetanswered'),
  invalid: active('invalid', 'invalidanswer'),
  complete: active('complete', 'answersaved'),
  needsgrading: finished('needsgrading', 'requiresgrading'),
  finished: finished('finished', 'complete'),
  gaveup: finished('gaveup', 'notanswered'),
  gradedwrong: finished('gradedwrong', 'incorrect'),
  gradedpartial: finished('gradedpartial', 'partiallycorrect'),
  gradedright: finished('gradedright', 'correct'),
  mangrwrong: finished('mangrwrong', 'incorrect'),
  mangrpartial: finished('mangrpartial', 'partiallycorrect'),
  mangrright: finished('mangrright', 'correct'),
  cannotdeterminestatus: {
    ...active('cannotdeterminestatus', 'cannotdeterminestatus'),
    class: 'core-question-unknown',
  },
};

/** Translation keys for the names of the states, by `status`. */
export const STATUS_TEXTS: Readonly<Record<string, string>> = {
  answersaved: 'core.question.answersaved',
  cannotdeterminestatus: 'core.question.cannotdeterminestatus',
  complete: 'core.question.complete',
  correct: 'core.question.correct',
  incorrect: 'core.question.incorrect',
  invalidanswer: 'core.question.invalidanswer',
  notanswered: 'core.question.notanswered',
  notyetanswered: 'core.question.notyetanswered',
  partiallycorrect: 'core.question.partiallycorrect',
  requiresgrading: 'core.question.requiresgrading',
};

/** Returns the state "unknown" for a missing name, and for names from newer sites. */
export function getStateOrUnknown(name?: string | null): CoreQuestionState {
  return STATES[name ?? ''] ?? STATES['cannotdeterminestatus'];
}

function active(name: string, status: string): CoreQuestionState {
  return { name, class: `core-question-${status}`, status, active: true, finished: false };
}

function finished(name: string, status: string): CoreQuestionState {
  return { ...active(name, status), active: false, finished: true };
}
