import { hasContent } from '../../providers/helper/boxes';
import type { CoreQuestionMatchRow, CoreQuestionModel, CoreQuestionSelectOption } from '../../types';
import { NO_TEXT, readMark } from './fields';

/** Texts with an answer to choose for each. Sites arrange them in a table, a list or any other elements. */
export function readPairs(element: HTMLElement): Partial<CoreQuestionModel> {
  const fields = [...element.querySelectorAll('select')].filter(field => !field.closest('.qtext'));
  if (!fields.length) {
    throw new Error('There is nothing to choose from.');
  }

  return { rows: fields.map(readRow), loaded: true };
}

export function readSelectOptions(element: Element): Required<CoreQuestionSelectOption>[] {
  return [...element.querySelectorAll('option')].map(({ value, text, selected }) => ({
    value,
    label: text,
    selected,
  }));
}

function readRow(field: HTMLSelectElement): CoreQuestionMatchRow {
  const options = readSelectOptions(field);
  if (!options.length) {
    throw new Error('A row has nothing to choose from.');
  }
  // The largest element that only contains the answer.
  let answer: Element = field.closest('td') ?? field;
  while (!hasContent(readBeside(answer)) && answer.parentElement?.parentElement) {
    answer = answer.parentElement;
  }
  const { id, name, disabled } = field;

  return {
    id,
    name,
    disabled,
    text: readBeside(answer),
    options,
    selected: options.findLast(({ selected }) => selected)?.value ?? false,
    isCorrect: readMark(answer) ?? readMark(field),
    accessibilityLabel: answer.querySelector('label.accesshide')?.textContent ?? null,
  };
}

/** The HTML around an element in its parent, without the site's marks. */
function readBeside(part: Element): string {
  const parent = part.parentElement!;
  const copy = parent.cloneNode(true) as Element;
  copy.children[[...parent.children].indexOf(part)].remove();
  copy.querySelectorAll(NO_TEXT).forEach(other => other.remove());

  return copy.matches('tr') ? [...copy.children].map(cell => cell.innerHTML).join(' ') : copy.innerHTML;
}
