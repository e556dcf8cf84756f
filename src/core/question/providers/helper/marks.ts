import { replaceClassesInElement } from '@providers/utils/dom/elements';

const ICON_CLASS = 'questioncorrectnessicon';
const HIDDEN_FEEDBACK = '.feedbackspan.accesshide';

/** Replaces the site's classes for correct and wrong answers by the app's own. */
export function replaceCorrectnessClasses(element: Element): void {
  replaceClassesInElement(element, {
    correct: 'core-question-answer-correct',
    incorrect: 'core-question-answer-incorrect',
  });
}

export function replaceFeedbackClasses(element: Element): void {
  replaceClassesInElement(element, {
    outcome: 'core-question-feedback-container core-question-feedback-padding',
    specificfeedback: 'core-question-feedback-container core-question-feedback-inline',
  });
}

/**
 * Replaces the site's pictures for correct and wrong answers by the app's icons, and marks those with hidden feedback.
 */
export function treatCorrectnessIcons(element: Element): void {
  for (const image of element.querySelectorAll(`img:is(.icon, .${ICON_CLASS})`)) {
    const address = image.getAttribute('src') ?? '';
    if (address.includes('correct')) {
      image.replaceWith(createIcon(!address.includes('incorrect'), image.getAttribute('title') ?? ''));
    }
  }
  for (const feedback of element.querySelectorAll(HIDDEN_FEEDBACK)) {
    const icon = feedback.previousSibling;
    if (icon instanceof Element && icon.matches(`.icon, .${ICON_CLASS}`)) {
      icon.classList.add(ICON_CLASS);
      if (feedback.innerHTML) {
        icon.setAttribute('tappable', '');
      }
    }
  }
}

/** The rendered icons with hidden feedback, each with the element that contains it. */
export function findIconsWithFeedback(element: Element): [icon: HTMLElement, feedback: Element][] {
  return [...element.querySelectorAll<HTMLElement>(`i.icon.${ICON_CLASS}[tappable]`)].flatMap(icon => {
    const feedback = icon.parentElement?.querySelector(HIDDEN_FEEDBACK);

    return feedback ? [[icon, feedback] as [HTMLElement, Element]] : [];
  });
}

function createIcon(isRight: boolean, title: string): HTMLElement {
  const icon = document.createElement('i');
  icon.className = `icon fa ${isRight ? 'fa-check text-success' : 'fa-remove text-danger'} fa-fw ${ICON_CLASS}`;
  icon.role = 'img';
  icon.title = title;
  icon.ariaLabel = title;

  return icon;
}
