import { convertToElement, htmlIsBlank, parseInert } from '@providers/utils/text/html';
import { isOn } from '@providers/utils/utils/flags';
import { isPlainField, readEssay } from '../../classes/parsers/essay';
import { NO_CHOICE } from '../../classes/parsers/fields';
import type { CoreQuestionAnswers, CoreQuestionHiddenInput } from '../../types';
import { removeQuestionPrefix } from '../answer-names';
import { readHiddenInput } from './controls';

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const FIELDS = 'input, select, textarea';

/** What a browser would send, but with an empty text for boxes that aren't ticked. */
export function getAnswersFromForm(form: HTMLFormElement): Record<string, string> {
  const answers: Record<string, string> = {};
  for (const field of getElements(form)) {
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

/**
 * What the site's own page would send of an untouched question. Flags are left out: the app doesn't show them, and
 * they may change elsewhere.
 */
export function getAnswersFromHtml(html: string): Record<string, string> {
  const form = parseInert(`<form>${html}</form>`).content.querySelector('form')!;
  form
    .querySelectorAll(`[type="radio"][value="${NO_CHOICE}"], [name$=":flagged"]`)
    .forEach(field => field.remove());

  return getAnswersFromForm(form);
}

export function getQuestionSequenceCheckFromHtml(html: string): CoreQuestionHiddenInput | undefined {
  const input = convertToElement(html).querySelector<HTMLInputElement>('input[name*="sequencecheck"]');

  return input ? readHiddenInput(input) : undefined;
}

/** The names of the boxes of a question. An empty one may send 0 or nothing. */
export function getBoxNames(html: string): ReadonlySet<string> {
  const fields = findFields(convertToElement(html));

  return new Set(fields.flatMap(({ name, type }) => (type === 'checkbox' ? name : [])));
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
  const boxes = getBoxNames(html);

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

/** What tells about the attempt, and the numbers of folders for files, which are others each time. */
const NO_ANSWERS = /^:|^attachments$|:itemid$/;

/** Whether a question still holds what `getAnswersFromHtml` has found there before. */
export function isUnchanged(html: string, before: CoreQuestionAnswers): boolean {
  const now = getAnswersFromHtml(html);
  const fields = new Map(findFields(convertToElement(html)).map(field => [field.name, field]));

  return Object.keys({ ...before, ...now })
    .filter(name => !NO_ANSWERS.test(removeQuestionPrefix(name)))
    .every(name => simplify(now[name], fields.get(name)) === simplify(before[name], fields.get(name)));
}

/**
 * Whether a question, as the site shows it, has these answers already.
 *
 * @param answers With prefixes.
 */
export function hasAnswers(html: string, answers: CoreQuestionAnswers): boolean {
  const own = Object.entries(answers).filter(([name]) => !NO_ANSWERS.test(removeQuestionPrefix(name)));

  return readFields(fillFields(html, Object.fromEntries(own))) === readFields(html);
}

/**
 * The same for a question that is over, where a long text stands without its field.
 *
 * @param before What the site had before these answers, by the same names.
 */
export function showsAnswers(
  html: string,
  answers: CoreQuestionAnswers,
  before: CoreQuestionAnswers = {},
): boolean {
  const names = getAllInputNamesFromHtml(html);
  const texts = Object.keys(answers).filter(
    name => removeQuestionPrefix(name) === 'answer' && !names['answer'],
  );

  return (
    hasAnswers(html, answers) &&
    texts.every(name => showsText(html, String(answers[name] ?? ''), String(before[name] ?? '')))
  );
}

/**
 * Whether a question shows a long text. Filters of the site may draw parts of it in another way, such as a smiley as a picture.
 * So it only counts as missing where the site shows nothing, or none of the words that are new in it.
 */
function showsText(html: string, text: string, before: string): boolean {
  const { answer = html, isPlainText } = readEssay(convertToElement(html));
  const [written, replaced] = [text, before].map(one =>
    isPlainText ? one : convertToElement(one).textContent,
  );
  const shown = convertToElement(answer).textContent;
  const newWords = (written.match(/[\p{L}\p{N}]+/gu) ?? []).filter(word => !replaced.includes(word));

  return (
    !newWords.length ||
    (replaced.trim() ? newWords.some(word => shown.includes(word)) : !htmlIsBlank(answer.trim()))
  );
}

/** What stands in the fields, also in those that can't be changed any more. */
function readFields(html: string): string {
  // The option that takes a choice back says no more than the others.
  const fields = findFields(convertToElement(html)).filter(
    ({ type, value }) => type !== 'radio' || value !== NO_CHOICE,
  );

  return JSON.stringify(
    fields.map(field => [
      field.name,
      simplify(field.value, field),
      field instanceof HTMLInputElement && field.checked,
    ]),
  );
}

/** A field may be called "elements", and then takes the place of that property. */
function getElements(form: HTMLFormElement): Iterable<HTMLInputElement> {
  const { get } = Object.getOwnPropertyDescriptor(HTMLFormElement.prototype, 'elements')!;

  return get!.call(form);
}

/** Sites may write the same text in another way, and take a line without the spaces around it. */
function simplify(text: CoreQuestionAnswers[string], field?: Field): string {
  const value = String(text ?? '');
  const hasMarkup = field instanceof HTMLTextAreaElement && !isPlainField(field);

  return (hasMarkup ? convertToElement(value).innerHTML : value).replace(/\s+/g, ' ').trim();
}

function findFields(element: Element): Field[] {
  return [...element.querySelectorAll<Field>(FIELDS)].filter(({ name, type }) => name && type !== 'submit');
}
