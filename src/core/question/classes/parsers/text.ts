import { getContentsOfElement } from '@providers/utils/dom/elements';
import {
  replaceCorrectnessClasses,
  replaceFeedbackClasses,
  treatCorrectnessIcons,
} from '../../providers/helper/marks';
import type { CoreQuestionModel } from '../../types';

/** The question itself. */
export function readText(element: HTMLElement): Partial<CoreQuestionModel> {
  const text = getContentsOfElement(element, '.qtext');
  if (text === undefined) {
    throw new Error('The question has no text.');
  }

  return { text };
}

/** A text that is shown with its fields, and so with their marks. */
export function readTextWithFields(element: HTMLElement): Partial<CoreQuestionModel> {
  replaceCorrectnessClasses(element);
  replaceFeedbackClasses(element);
  treatCorrectnessIcons(element);

  return readText(element);
}
