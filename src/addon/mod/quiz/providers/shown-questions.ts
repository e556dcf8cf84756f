import type { AddonModQuizQuestion } from '../site-functions';

/** What the site has told last of the questions of the attempt that is being played. */
export class AddonModQuizShownQuestions {
  private attempt = '';
  private readonly questions = new Map<number, AddonModQuizQuestion>();
  /** The slots of those that were sent since they were told of: the site may be a step further. */
  private readonly sent = new Set<number>();

  /** @param isNew Whether the site has told it just now. */
  note(attempt: string, questions: readonly AddonModQuizQuestion[], isNew: boolean): void {
    if (attempt !== this.attempt) {
      this.attempt = attempt;
      this.questions.clear();
      this.sent.clear();
    }
    for (const question of questions) {
      this.questions.set(question.slot, question);
      if (isNew) {
        this.sent.delete(question.slot);
      }
    }
  }

  /** Gives nothing when one of them isn't known. */
  find(attempt: string, slots: readonly number[]): AddonModQuizQuestion[] | undefined {
    const found = slots.flatMap(slot => this.questions.get(slot) ?? []);

    return attempt === this.attempt && found.length === slots.length ? found : undefined;
  }

  noteSent(attempt: string, slots: readonly number[]): void {
    if (attempt === this.attempt) {
      slots.forEach(slot => this.sent.add(slot));
    }
  }

  wasSent(attempt: string, slots: readonly number[]): boolean {
    return attempt === this.attempt && slots.some(slot => this.sent.has(slot));
  }
}
