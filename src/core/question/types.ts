import type { CoreWSFile } from '@providers/ws';

/** What an input holds. Answers that have been stored are texts. */
export type CoreQuestionAnswerValue = string | number | boolean | null | undefined;

/** By the names of the inputs: the full ones, or those without the prefix of their question. */
export type CoreQuestionAnswers = Record<string, CoreQuestionAnswerValue>;

/** 1 for yes, 0 for no, -1 where only the site can tell. */
export type CoreQuestionVerdict = 1 | 0 | -1;

/** One question of an attempt. */
export interface CoreQuestionData extends CoreQuestionModel {
  /** Its place in the attempt. */
  slot: number;
  /** Without prefix, as in "multichoice". */
  type: string;
  /** As shown to the user. Information has none. */
  number?: number;
  /** As the site shows it, with inputs. Copy the record before you change it. */
  html: string;
  /** Counts the steps that the site has recorded. */
  sequencecheck?: number | string;
  /** The name of its state. */
  state?: string;
  /** Its state in words. */
  status?: string;
  name?: string;

  // Set by the activity that it belongs to.
  /** How the attempt treats answers. The type of the question may insist on another way. */
  preferredBehaviour?: string;
  /** The new answers, without prefixes, when its new state is worked out. */
  answers?: CoreQuestionAnswers;
}

/** What `core-question` and its parts read from the HTML. */
export interface CoreQuestionModel extends CoreQuestionEssay {
  behaviourButtons?: CoreQuestionBehaviourButton[];
  validationError?: string;
  feedbackHtml?: string;
  commentHtml?: string;
  infoHtml?: string;
  behaviourCertaintyOptions?: CoreQuestionCertaintyOption[];
  behaviourCertaintySelected?: string;
  behaviourSeenInput?: CoreQuestionHiddenInput;

  /** All scripts with their tags. They never run. */
  scriptsCode?: string;
  /** What the scripts would have begun with: one object, or a list of arguments. */
  initObjects?: any;
  amdArgs?: any[] | null;

  /** The question itself, as HTML. It may be empty. */
  text?: string;
  /** Whether everything that takes time is there. */
  loaded?: boolean;

  // Choices, and the units of a number.
  prompt?: string;
  /** Whether several options can be chosen. */
  multi?: boolean;
  options?: CoreQuestionChoiceOption[];
  /** Whether no option can be changed. */
  disabled?: boolean;
  optionsName?: string;
  singleChoiceModel?: string | null;

  // Pairs.
  rows?: CoreQuestionMatchRow[];

  // A line of text, or a number with its unit.
  input?: CoreQuestionTextInput;
  select?: CoreQuestionUnitSelect;
  /** Whether the select stands before the input. */
  selectFirst?: boolean;
  unit?: string;
  /** Whether the options stand before the input. */
  optionsFirst?: boolean;
}

/** A long text. */
export interface CoreQuestionEssay {
  /** Absent when the answer is only shown. */
  textarea?: { name: string; text: string };
  formatInput?: CoreQuestionHiddenInput;
  isPlainText?: boolean;
  isMonospaced?: boolean;
  /** Whether the answer shows files that only the site can keep. */
  hasDraftFiles?: boolean;
  allowsAttachments?: boolean;
  /** The answer as HTML, when it is only shown. */
  answer?: string;
  attachments?: CoreWSFile[];
}

/** A button by which the site does something with the answers at once, such as checking them. */
export interface CoreQuestionBehaviourButton {
  id: string;
  name: string;
  /** What it is called, and what is sent. */
  value: string;
  disabled: boolean;
}

export interface CoreQuestionHiddenInput {
  name: string;
  value: string;
}

export interface CoreQuestionCertaintyOption extends CoreQuestionHiddenInput {
  id: string;
  text: string;
  disabled: boolean;
}

export interface CoreQuestionChoiceOption extends CoreQuestionHiddenInput {
  id: string;
  checked: boolean;
  disabled: boolean;
  text: string;
  /** 1 or 0. Only of options that are chosen and marked. */
  isCorrect?: number;
  feedback?: string;
}

export interface CoreQuestionSelectOption {
  value: string;
  label: string;
  selected?: boolean;
}

export interface CoreQuestionMatchRow {
  id: string;
  name: string;
  disabled: boolean;
  text: string;
  options: CoreQuestionSelectOption[];
  selected: string | false;
  /** 1 or 0. Only where it is marked. */
  isCorrect?: number;
  accessibilityLabel: string | null;
}

export interface CoreQuestionUnitSelect {
  id: string;
  name: string;
  disabled: boolean;
  options: CoreQuestionSelectOption[];
  selected: string;
  accessibilityLabel: string | null;
}

export interface CoreQuestionTextInput extends CoreQuestionHiddenInput {
  readOnly: boolean;
  /** Whether it stands in the text of the question. */
  isInline: boolean;
  /** Only where the answer is marked. */
  correctIconColor?: string;
}
