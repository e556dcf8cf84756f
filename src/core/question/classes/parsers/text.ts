import { getContentsOfElement } from '@providers/utils/dom/elements';
import type { CoreQuestionModel } from '../../types';

/** The question itself. */
export function readText(element: HTMLElement): Partial<CoreQuestionModel> {
  const text = getContentsOfElement(element, '.qtext');
  if (text === undefined) {
    throw new Error('The question has no text.');
  }

  return { text };
}
