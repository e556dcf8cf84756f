import { escapeHTML } from '@providers/utils/text/escape';
import type { AddonModFeedbackItem } from '../site-functions';
import {
  LINE_SEP,
  MULTICHOICERATED_VALUE_SEP,
  MULTICHOICE_ADJUST_SEP,
  MULTICHOICE_TYPE_SEP,
} from '../constants';

export interface AddonModFeedbackChoice {
  /** The position, counted from 1; 0 for "Not selected". */
  value: number;
  /** HTML. */
  label: string;
  /** The text of the choice. The label of a rated choice also has its value. */
  name: string;
  /** The value of a rated choice. */
  rating?: string;
}

/** The choices of a question. The subtype is "r" for radio buttons, "c" for checkboxes or "d" for a drop-down list. */
export interface AddonModFeedbackChoices {
  subtype: string;
  /** The choices as one text, before they are separated. */
  text: string;
  choices: AddonModFeedbackChoice[];
}

export function parseChoices(presentation: string): AddonModFeedbackChoices {
  const [type, rest = ''] = presentation.split(MULTICHOICE_TYPE_SEP);
  const subtype = type || 'r';
  const [text] = subtype === 'd' ? [rest] : rest.split(MULTICHOICE_ADJUST_SEP);

  return { subtype, text, choices: text.split(LINE_SEP).map(parseChoice) };
}

/** Returns the positions of the selected choices. */
export function parseChosen(answer: string | number): number[] {
  return String(answer)
    .split(LINE_SEP)
    .flatMap(part => parseInt(part, 10) || []);
}

/** Returns an answer as HTML to show, or an empty text if there is none. */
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
