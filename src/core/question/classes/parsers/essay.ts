import { readHiddenInput } from '../../providers/helper/controls';
import type { CoreQuestionModel } from '../../types';

const PLAIN = '.qtype_essay_plain, .qtype_essay_monospaced';

/** Reads a long text that is written, or only shown. */
export function readEssay(element: HTMLElement): Partial<CoreQuestionModel> {
  const textarea = findEssayField(element);
  const format = element.querySelector<HTMLInputElement>('input[type="hidden"][name*="answerformat"]');
  const allowsAttachments = takesAttachments(element);
  const model = {
    isPlainText: !!element.querySelector(PLAIN),
    isMonospaced: !!element.querySelector('.qtype_essay_monospaced'),
    formatInput: format ? readHiddenInput(format) : undefined,
    allowsAttachments,
  };

  return textarea
    ? { ...model, textarea: { name: textarea.name, text: textarea.value } }
    : {
        ...model,
        answer: element.querySelector('.qtype_essay_response')?.innerHTML,
        attachments: [...element.querySelectorAll<HTMLAnchorElement>('.attachments a[href]')].map(link => ({
          filename: link.textContent.trim(),
          fileurl: link.getAttribute('href')!,
        })),
      };
}

export function findEssayField(element: HTMLElement): HTMLTextAreaElement | null {
  return element.querySelector<HTMLTextAreaElement>('textarea[name*="_answer"]');
}

/** Whether the text is sent as it was written, without markup. */
export function isPlainField(field: HTMLTextAreaElement): boolean {
  return field.matches(PLAIN);
}

export function takesAttachments(element: HTMLElement): boolean {
  return !!element.querySelector('div[id*="filemanager"]');
}
