import type { CoreQuestionMatchRow, CoreQuestionModel, CoreQuestionSelectOption } from '../../types';
import { readMark } from './fields';

/** Rows with a text, and the answers to choose from. */
export function readPairs(element: HTMLElement): Partial<CoreQuestionModel> {
  // The texts may contain other tables.
  const table = element.querySelector<HTMLTableElement>('table.answer');
  const rows = [...(table?.rows ?? [])];
  if (!rows.length) {
    throw new Error('There are no rows.');
  }

  return { rows: rows.map(readRow), loaded: true };
}

export function readSelectOptions(element: Element): Required<CoreQuestionSelectOption>[] {
  return [...element.querySelectorAll('option')].map(({ value, text, selected }) => ({
    value,
    label: text,
    selected,
  }));
}

function readRow({ cells }: HTMLTableRowElement): CoreQuestionMatchRow {
  const [text, answer] = Array.from(cells).filter(({ tagName }) => tagName === 'TD');
  const select = answer?.querySelector('select');
  const options = select ? readSelectOptions(select) : [];
  if (!select || !options.length) {
    throw new Error('A row has nothing to choose from.');
  }
  const { id, name, disabled } = select;

  return {
    id,
    name,
    disabled,
    text: text.innerHTML,
    options,
    selected: options.findLast(({ selected }) => selected)?.value ?? false,
    isCorrect: readMark(answer),
    accessibilityLabel: answer.querySelector('label.accesshide')?.textContent ?? null,
  };
}
