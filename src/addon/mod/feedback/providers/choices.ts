import { escapeHTML } from '@providers/utils/text/escape';
import type { AddonModFeedbackItem } from '../site-functions';
import {
  LINE_SEP,
  MULTICHOICERATED_VALUE_SEP,
  MULTICHOICE_ADJUST_SEP,
  MULTICHOICE_TYPE_SEP,
} from '../constants';

export interface AddonModFeedbackChoice {
  /** Its position, counted from 1. 0 for none of them. */
  value: number;
  /** HTML. */
  label: string;
  /** Its text alone, where the label also says what it counts. */
  name: string;
  /** What it counts, where it is rated. */
  rating?: string;
}

/** How a question with choices is shown: "r" by radio buttons, "c" by boxes to tick, "d" by a list that drops down. */
export interface AddonModFeedbackChoices {
  subtype: string;
  /** As it stands before it is taken apart. */
  text: string;
  choices: AddonModFeedbackChoice[];
}

export function parseChoices(presentation: string): AddonModFeedbackChoices {
  const [type, rest = ''] = presentation.split(MULTICHOICE_TYPE_SEP);
  const subtype = type || 'r';
  const [text] = subtype === 'd' ? [rest] : rest.split(MULTICHOICE_ADJUST_SEP);

  return { subtype, text, choices: text.split(LINE_SEP).map(parseChoice) };
}

/** The positions of the choices that an answer holds. */
export function parseChosen(answer: string | number): number[] {
  return String(answer)
    .split(LINE_SEP)
    .flatMap(part => parseInt(part, 10) || []);
}

/** Writes an answer as people read it: as HTML, or nothing where there is none. */
export function describeAnswer(item: AddonModFeedbackItem, answer: string | number = ''): string {
  if (item.typ.startsWith('multichoice')) {
    const chosen = parseChosen(answer);
    const { choices } = parseChoices(item.presentation);

    return choices.flatMap(({ value, label }) => (chosen.includes(value) ? label : [])).join('<br>');
  }
  const isTyped = ['numeric', 'textarea', 'textfield'].includes(item.typ);

  return isTyped ? escapeHTML(answer).replaceAll('\n', '<br>') : '';
}

function parseChoice(piece: string, index: number): AddonModFeedbackChoice {
  const [first, name = first] = piece.split(MULTICHOICERATED_VALUE_SEP);

  return piece.includes(MULTICHOICERATED_VALUE_SEP)
    ? { value: index + 1, label: `(${first}) ${name}`, name, rating: first }
    : { value: index + 1, label: piece, name };
}
