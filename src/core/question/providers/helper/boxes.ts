import { convertToElement } from '@providers/utils/text/html';
import type { CoreQuestionData } from '../../types';

/** The fields of a question that hold HTML. */
export type CoreQuestionHtmlField = 'html' | 'infoHtml' | 'feedbackHtml' | 'commentHtml';

/** Takes the last match out of the question that doesn't belong to its content, and keeps what it holds in a field. */
export function extractQuestionLastElementNotInContent(
  question: CoreQuestionData,
  selector: string,
  field: CoreQuestionHtmlField,
): void {
  const element = convertToElement(question.html);
  const box = [...element.querySelectorAll(selector)].findLast(match => !match.closest('.formulation'));
  if (box) {
    box.remove();
    question.html = element.innerHTML;
    question[field] = box.innerHTML;
  }
}

export function getValidationErrorFromHtml(html: string): string | undefined {
  return convertToElement(html).querySelector('.validationerror')?.innerHTML;
}

/** Whether a box still has something to show when its buttons are taken out. */
export function hasContent(html: string | undefined): boolean {
  const box = convertToElement(html);

  return !!box.textContent.trim() || !!box.querySelector('img, audio, video, iframe, object');
}
