import { convertToElement, parseInert } from '@providers/utils/text/html';
import { isOn } from '@providers/utils/utils/flags';
import { NO_CHOICE } from '../../classes/parsers/fields';
import type { CoreQuestionAnswers, CoreQuestionHiddenInput } from '../../types';
import { removeQuestionPrefix } from '../answer-names';
import { readHiddenInput } from './controls';

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const FIELDS = 'input, select, textarea';

/** What a browser would send, but with an empty text for boxes that aren't ticked. */
export function getAnswersFromForm(form: HTMLFormElement): Record<string, string> {
  const answers: Record<string, string> = {};
  for (const field of form.elements as Iterable<HTMLInputElement>) {
    const { name, type, value, checked, disabled } = field;
    // The framework gives its controls fields of their own, with names that it makes up.
    if (!name || disabled || ['button', 'submit'].includes(type) || field.matches('.aux-input')) {
      continue;
    }
    if (checked || !['checkbox', 'radio'].includes(type)) {
      answers[name] = value;
    } else if (type === 'checkbox' && (answers[name] ?? value) === value) {
      answers[name] = '';
    }
  }

  return answers;
}

/** What the questions of a form came with. */
export function getGivenAnswers(form: HTMLFormElement): Record<string, string> {
  const fields = form.querySelectorAll<HTMLInputElement>('.core-question-given');

  return Object.fromEntries(Array.from(fields, ({ name, value }) => [name, value]));
}

/** What the site's own page would send of a question that nobody touches. */
export function getAnswersFromHtml(html: string): Record<string, string> {
  const form = parseInert(`<form>${html}</form>`).content.querySelector('form')!;
  form.querySelectorAll(`[type="radio"][value="${NO_CHOICE}"]`).forEach(radio => radio.remove());

  return getAnswersFromForm(form);
}

export function getQuestionSequenceCheckFromHtml(html: string): CoreQuestionHiddenInput | undefined {
  const input = convertToElement(html).querySelector<HTMLInputElement>('input[name*="sequencecheck"]');

  return input ? readHiddenInput(input) : undefined;
}

/** The names of all fields, without prefixes. */
export function getAllInputNamesFromHtml(html: string): Record<string, true> {
  const names = findFields(convertToElement(html)).map(({ name }) => removeQuestionPrefix(name));

  return Object.fromEntries(names.map(name => [name, true]));
}

/**
 * Puts answers into the fields of a question, as attributes: the question is parsed again. A choice without an answer was
 * taken back.
 *
 * @param answers With prefixes.
 */
export function fillFields(html: string, answers: CoreQuestionAnswers): string {
  const element = convertToElement(html);
  const fields = findFields(element);
  const boxes = new Set(fields.filter(({ type }) => type === 'checkbox').map(({ name }) => name));

  for (const field of fields) {
    const value = answers[field.name];
    if (field.type === 'radio') {
      field.toggleAttribute('checked', field.value === value);
    } else if (value === undefined) {
      continue;
    } else if (field.type === 'checkbox') {
      field.toggleAttribute('checked', isOn(value));
    } else if (field instanceof HTMLSelectElement) {
      [...field.options].forEach(option => option.toggleAttribute('selected', option.value === value));
    } else if (field instanceof HTMLTextAreaElement) {
      // Parsers drop a line break at the start.
      field.textContent = String(value ?? '').replace(/^\n/, '\n\n');
    } else if (!boxes.has(field.name)) {
      // Before a checkbox stands a hidden field of the same name, which tells that the box is empty.
      field.setAttribute('value', String(value ?? ''));
    }
  }

  return element.innerHTML;
}

/**
 * Whether a question, as the site shows it, has these answers already.
 *
 * @param answers With prefixes. What tells about the attempt doesn't count.
 */
export function hasAnswers(html: string, answers: CoreQuestionAnswers): boolean {
  const own = Object.entries(answers).filter(([name]) => !removeQuestionPrefix(name).startsWith(':'));

  return readFields(fillFields(html, Object.fromEntries(own))) === readFields(html);
}

/** What stands in the fields, also in those that can't be changed any more. */
function readFields(html: string): string {
  const fields = findFields(convertToElement(html)) as HTMLInputElement[];

  return JSON.stringify(fields.map(({ name, value, checked }) => [name, value, checked]));
}

function findFields(element: Element): Field[] {
  return [...element.querySelectorAll<Field>(FIELDS)].filter(({ name, type }) => name && type !== 'submit');
}
