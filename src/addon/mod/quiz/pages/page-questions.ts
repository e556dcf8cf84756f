import { CoreGradualList } from '@classes/gradual-list';
import { focusOn } from '@providers/utils/dom/focus';
import { scrollToElementBySelector, scrollToTop } from '@providers/utils/dom/scroll';
import type { AddonModQuizQuestion } from '../site-functions';

/**
 * The questions on a page of an attempt. They are rendered one after the other, since each takes a moment on slow phones.
 * Questions that aren't rendered yet can't be answered in the player, and aren't sent.
 */
export class AddonModQuizPageQuestions {
  private readonly list = new CoreGradualList();

  constructor(private all: readonly AddonModQuizQuestion[] = []) {
    void this.list.drawUpTo(all.length);
  }

  /** Replaces the questions that have changed. The others keep their elements, so that readers keep their place. */
  update(all: readonly AddonModQuizQuestion[]): void {
    const shown = new Map(this.all.map(question => [JSON.stringify(question), question]));
    this.all = all.map(question => shown.get(JSON.stringify(question)) ?? question);
    void this.list.drawUpTo(all.length);
  }

  get length(): number {
    return this.all.length;
  }

  get drawn(): readonly AddonModQuizQuestion[] {
    return this.isWhole ? this.all : this.all.slice(0, this.list.drawn);
  }

  /**
   * Whether all questions are rendered. Elements below them must not be shown earlier: they would move, and be tapped by
   * mistake.
   */
  get isWhole(): boolean {
    return this.list.drawn >= this.all.length;
  }

  /** Scrolls to a question or to the top of its page, and focuses it, so that screen readers continue there. */
  async goTo(page: HTMLElement, slot?: number): Promise<void> {
    const place = slot ? `#addon-mod_quiz-question-${slot}` : 'ion-content';
    await this.list.drawUpTo(1 + this.all.findIndex(question => question.slot === slot));
    // By then the page has been rendered.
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
