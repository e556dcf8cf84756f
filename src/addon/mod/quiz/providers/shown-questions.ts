import type { AddonModQuizQuestion } from '../site-functions';

/** The questions of the attempt that is being played, as they were read last. */
export class AddonModQuizShownQuestions {
  private attempt = '';
  private readonly questions = new Map<number, AddonModQuizQuestion>();

  note(attempt: string, questions: readonly AddonModQuizQuestion[]): void {
    if (attempt !== this.attempt) {
      this.attempt = attempt;
      this.questions.clear();
    }
    questions.forEach(question => this.questions.set(question.slot, question));
  }

  /** Gives nothing when one of them isn't known. */
  find(attempt: string, slots: readonly number[]): AddonModQuizQuestion[] | undefined {
    const found = slots.flatMap(slot => this.questions.get(slot) ?? []);

    return attempt === this.attempt && found.length === slots.length ? found : undefined;
  }
}
