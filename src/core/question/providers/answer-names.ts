import type { CoreQuestionAnswers } from '../types';

/** Prefix of the input names: the usage of the attempt, and the question's slot. */
export const QUESTION_PREFIX_REGEX = /q\d+:(\d+)_/;

/** Returns -1 for a name without prefix. */
export function getQuestionSlotFromName(name: string | undefined): number {
  const slot = QUESTION_PREFIX_REGEX.exec(name ?? '')?.[1];

  return slot === undefined ? -1 : Number(slot);
}

export function removeQuestionPrefix(name: string | undefined): string {
  return (name ?? '').replace(QUESTION_PREFIX_REGEX, '');
}

/** Whether it belongs to the behaviour (-) or the attempt (:), and isn't an answer of the user. */
export function isExtraAnswer(name: string | undefined): boolean {
  return /^[-:]/.test(removeQuestionPrefix(name));
}

export function getBasicAnswers<T extends CoreQuestionAnswers>(answers: T): T {
  return Object.fromEntries(Object.entries(answers).filter(([name]) => !isExtraAnswer(name))) as T;
}

export function hasBasicAnswers(answers: CoreQuestionAnswers): boolean {
  return Object.keys(getBasicAnswers(answers)).length > 0;
}

export function getBasicAnswersFromArray<T extends { name: string }>(answers: T[]): T[] {
  return answers.filter(({ name }) => !isExtraAnswer(name));
}

export function convertAnswersArrayToObject<T>(
  answers: { name: string; value: T }[],
  removePrefix?: boolean,
): Record<string, T> {
  return Object.fromEntries(
    answers.map(({ name, value }) => [removePrefix ? removeQuestionPrefix(name) : name, value]),
  );
}
