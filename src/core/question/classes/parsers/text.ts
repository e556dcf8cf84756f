import { getContentsOfElement } from '@providers/utils/dom/elements';
import {
  replaceCorrectnessClasses,
  replaceFeedbackClasses,
  treatCorrectnessIcons,
} from '../../providers/helper/marks';
import type { CoreQuestionModel } from '../../types';

/** Elements that are shown elsewhere, or belong to the attempt. */
const OTHERS = '.im-controls, .validationerror, input[name*=":"][name$="sequencecheck"]';

/** The question itself. */
export function readText(element: HTMLElement): Partial<CoreQuestionModel> {
  const text = getContentsOfElement(element, '.qtext');
  if (text === undefined) {
    throw new Error('The question has no text.');
  }

  return { text };
}

/** A text that is shown with its fields, and so with their marks. Some sites put them beside it. */
export function readTextWithFields(element: HTMLElement): Partial<CoreQuestionModel> {
  replaceCorrectnessClasses(element);
  replaceFeedbackClasses(element);
  treatCorrectnessIcons(element);
  // Some sites don't mark what belongs to the question.
  const content = element.querySelector('.formulation') ?? element.querySelector('.qtext')?.parentElement;
  if (!content || element.querySelector('.qtext :is(input, select, textarea, .drop)')) {
    return readText(element);
  }
  content.querySelectorAll(OTHERS).forEach(other => other.remove());

  return { text: content.innerHTML };
}
