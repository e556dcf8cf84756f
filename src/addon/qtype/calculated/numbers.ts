import type { CoreQuestionAnswerValue } from '@core/question/types';

const NUMBER = String.raw`[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?`;
const NUMBER_WITH_UNIT = new RegExp(`^${NUMBER}|${NUMBER}$`);
const EXPONENT = /(?:[eE]|[x*×]10(?:\^|\*\*))([+-]?\d+)/;

/** Whether there is an answer. It may be 0. */
export function isValidValue(value: CoreQuestionAnswerValue): boolean {
  return !!value || value === 0;
}

/** Whether an answer may be a number with a unit. The app doesn't know the units, so it only refuses what can't be a number. */
export function validateUnits(answer: CoreQuestionAnswerValue): boolean {
  const text = String(answer ?? '')
    .replace(/\s/g, '')
    .replace(EXPONENT, 'e$1');
  const hasThousands = text.includes('.') || text.split(',').length > 2;

  return NUMBER_WITH_UNIT.test(text.replaceAll(',', hasThousands ? '' : '.'));
}
