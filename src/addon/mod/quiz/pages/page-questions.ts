import { CoreGradualList } from '@classes/gradual-list';
import { focusOn } from '@providers/utils/dom/focus';
import { scrollToElementBySelector, scrollToTop } from '@providers/utils/dom/scroll';
import type { AddonModQuizQuestion } from '../site-functions';

/**
 * The questions on a page of an attempt. They are drawn one after the other, since each costs slow phones a moment. In the
 * player, what isn't drawn yet can't be answered, and isn't sent.
 */
export class AddonModQuizPageQuestions {
  private readonly list = new CoreGradualList();

  constructor(private readonly all: readonly AddonModQuizQuestion[] = []) {
    void this.list.drawUpTo(all.length);
  }

  get length(): number {
    return this.all.length;
  }

  get drawn(): readonly AddonModQuizQuestion[] {
    return this.isWhole ? this.all : this.all.slice(0, this.list.drawn);
  }

  /** What stands below them would jump before, and be tapped by mistake. */
  get isWhole(): boolean {
    return this.list.drawn >= this.all.length;
  }

  /** Brings one into view, or the top of their page. The focus goes along, so that readers go on there. */
  async goTo(page: HTMLElement, slot?: number): Promise<void> {
    const place = slot ? `#addon-mod_quiz-question-${slot}` : 'ion-content';
    await this.list.drawUpTo(1 + this.all.findIndex(question => question.slot === slot));
    // By then the page has followed.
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
}
