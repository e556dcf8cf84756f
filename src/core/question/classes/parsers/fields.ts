import { isExtraAnswer } from '../../providers/answer-names';

/** The value of the option by which the site's own page takes a choice back. */
export const NO_CHOICE = '-1';

/** The answers of one kind. Fields by which the site's page does something else are left out. */
export function findInputs(element: HTMLElement, type: 'checkbox' | 'radio'): HTMLInputElement[] {
  return [...element.querySelectorAll<HTMLInputElement>(`input[type="${type}"]`)].filter(
    ({ name }) => !isExtraAnswer(name),
  );
}

export function findLabel(element: HTMLElement, id: string): HTMLElement | null {
  return element.querySelector<HTMLElement>(`label[for="${CSS.escape(id)}"]`);
}

/** 1 for an answer that the site has marked as right, at least in part, 0 for a wrong one. Nothing without a mark. */
export function readMark(element: Element | null): number | undefined {
  const classes = element?.className ?? '';

  return classes.includes('incorrect') ? 0 : classes.includes('correct') ? 1 : undefined;
}
