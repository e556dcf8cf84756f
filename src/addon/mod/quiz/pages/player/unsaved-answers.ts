import { getAnswersFromForm, getGivenAnswers } from '@core/question/providers/helper/fields';
import type { CoreQuestionAnswers } from '@core/question/types';

/** Milliseconds between two looks at a page that somebody works on. */
const TIME_BETWEEN_LOOKS = 1000;

/** Whatever may change an answer. Fields and buttons of the framework have events of their own. */
const EVENTS = ['input', 'click', 'keyup', 'ionChange'];

/** Tells of answers on a page as soon as somebody has changed them, and which of them haven't got where they belong. */
export class AddonModQuizUnsavedAnswers {
  private saved: CoreQuestionAnswers = {};
  private timer?: ReturnType<typeof setTimeout>;

  /**
   * @param element The page.
   * @param changed There may be something new.
   * @param signal Ends it.
   */
  constructor(
    private readonly element: HTMLElement,
    changed: () => void,
    signal: AbortSignal,
  ) {
    const look = (): void => {
      this.timer ??= setTimeout(() => {
        this.timer = undefined;
        if (!signal.aborted) {
          changed();
        }
      }, TIME_BETWEEN_LOOKS);
    };
    EVENTS.forEach(name => element.addEventListener(name, look, { signal }));
  }

  /** @param answers What has got where it belongs; nothing when the page has come anew. */
  noteSaved(answers: CoreQuestionAnswers = {}): void {
    this.saved = answers;
  }

  /** All answers of the page, if one of them is new. */
  find(): CoreQuestionAnswers | undefined {
    const form = this.element.querySelector('form');
    const answers = form ? getAnswersFromForm(form) : {};
    const known = { ...(form && getGivenAnswers(form)), ...this.saved };

    return Object.entries(answers).some(([name, value]) => (known[name] ?? '') !== value)
      ? answers
      : undefined;
  }
}
