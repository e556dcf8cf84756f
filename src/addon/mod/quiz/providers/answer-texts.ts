import { isPlainField } from '@core/question/classes/parsers/essay';
import { fillFields } from '@core/question/providers/helper/fields';
import type { CoreQuestionAnswers } from '@core/question/types';
import { escapeHTML } from '@providers/utils/text/escape';
import { convertToElement, formatHtmlLines } from '@providers/utils/text/html';
import type { AddonModQuizQuestion } from '../site-functions';

/** What somebody has answered, as they would read it: HTML, or nothing. */
export function describeAnswer({ html }: AddonModQuizQuestion, answers: CoreQuestionAnswers): string {
  const element = convertToElement(fillFields(html, answers));
  const texts = [...element.querySelectorAll<HTMLInputElement>('input, select, textarea')].map(field =>
    describeField(field, element),
  );

  return texts.filter(Boolean).join('<br>');
}

function describeField(
  field: HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement,
  question: Element,
): string {
  if (field instanceof HTMLSelectElement) {
    return field.value && field.value !== '0' ? escapeHTML(field.selectedOptions[0]?.text) : '';
  }
  if (field instanceof HTMLTextAreaElement) {
    return isPlainField(field) ? formatHtmlLines(escapeHTML(field.value)) : field.value;
  }
  switch (field.type) {
    case 'text':
      return escapeHTML(field.value);
    case 'radio':
    case 'checkbox':
      return field.checked
        ? (question.querySelector(`label[for="${CSS.escape(field.id)}"]`)?.innerHTML ?? '')
        : '';
    default:
      return '';
  }
}
