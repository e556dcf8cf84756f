import { focusOn } from '@providers/utils/dom/focus';
import { scrollToElementBySelector, scrollToTop } from '@providers/utils/dom/scroll';

/**
 * Brings a question of a page into view, or its top, once it is drawn. The focus goes along, so that readers go on there.
 */
export function goToQuestion(page: HTMLElement, slot?: number): void {
  const place = slot ? `#addon-mod_quiz-question-${slot}` : 'ion-content';
  setTimeout(() => {
    const content = page.querySelector('ion-content');
    if (slot) {
      scrollToElementBySelector(content, place);
    } else {
      void scrollToTop(content, 0);
    }
    const heading = page.querySelector<HTMLElement>(`${place} h2`);
    if (heading) {
      focusOn(heading);
    }
  });
}
