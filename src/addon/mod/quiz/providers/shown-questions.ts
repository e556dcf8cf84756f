import { getQuestionSlotFromName, removeQuestionPrefix } from '@core/question/providers/answer-names';
import { getAnswersFromHtml, getBoxNames, hasAnswers } from '@core/question/providers/helper/fields';
import { getStateOrUnknown } from '@core/question/providers/states';
import type { CoreQuestionAnswerValue, CoreQuestionAnswers } from '@core/question/types';
import type { AddonModQuizQuestion } from '../site-functions';

/**
 * Additional value in the new answers to a question, which is never sent: JSON of the site's answers when the user
 * started to answer. Only these may be replaced.
 */
export const REPLACED = ':replaced';

/** Marks an information text as seen. */
const SEEN = '-seen';

/** A question of an attempt as shown to the user. Its HTML is only parsed when the user answers it. */
export class AddonModQuizShownQuestion {
  /** Answers that were saved on the site, but not submitted: they are sent again with the next step. */
  saved?: CoreQuestionAnswers;
  /** Answers from another device that the user was told about. */
  rival?: CoreQuestionAnswers;
  /** Whether the new answer was returned to the user, who continues without it. */
  isGivenUp = false;

  private heldAnswers?: CoreQuestionAnswers;
  private boxNames?: ReadonlySet<string>;

  /**
   * @param question From the site.
   * @param html The same with unsent answers.
   * @param replacedAnswers The site's answers when the unsent ones were entered.
   */
  constructor(
    readonly question: AddonModQuizQuestion,
    private readonly html = question.html,
    private replacedAnswers?: CoreQuestionAnswers,
  ) {}

  /** The initial values of its fields, or the last saved ones. */
  get held(): CoreQuestionAnswers {
    return (this.heldAnswers ??= getAnswersFromHtml(this.html));
  }

  /** The site's answers at that time. */
  get replaced(): CoreQuestionAnswers {
    return (this.replacedAnswers ??= getAnswersFromHtml(this.question.html));
  }

  hasChanged(own: CoreQuestionAnswers): boolean {
    return Object.entries(own).some(([name, value]) => {
      const before = this.held[name] ?? '';

      return before !== value && !(isNothing(before) && isNothing(value) && this.isBox(name));
    });
  }

  /** Called after its answers were stored on the device. */
  noteHeld(held: CoreQuestionAnswers): void {
    this.heldAnswers = held;
  }

  /**
   * Called after the site has accepted its answers.
   *
   * @param held In the format of the form.
   * @param isStep Whether the answers were submitted.
   */
  noteSent(held: CoreQuestionAnswers, sent: CoreQuestionAnswers, isStep: boolean): void {
    this.heldAnswers = held;
    this.replacedAnswers = sent;
    this.saved = isStep ? undefined : sent;
    this.rival = undefined;
  }

  private isBox(name: string): boolean {
    return (this.boxNames ??= getBoxNames(this.question.html)).has(name);
  }
}

/**
 * Finds the new answers on a page of an attempt: those that the user has changed on this device. Only these are sent or
 * stored, since all other questions may have been answered elsewhere.
 */
export class AddonModQuizShownQuestions {
  private readonly attempts = new Map<string, Map<number, AddonModQuizShownQuestion>>();

  /** Called after a page was loaded. */
  note(attempt: string, questions: readonly AddonModQuizShownQuestion[]): void {
    const known = this.attempts.get(attempt) ?? new Map<number, AddonModQuizShownQuestion>();
    this.attempts.set(attempt, known);
    for (const shown of questions) {
      const { slot, html } = shown.question;
      const saved = known.get(slot)?.saved;
      shown.saved = saved && hasAnswers(html, saved) ? saved : undefined;
      known.set(slot, shown);
    }
  }

  find(attempt: string, slot: number): AddonModQuizShownQuestion | undefined {
    return this.attempts.get(attempt)?.get(slot);
  }

  /**
   * Returns the answers to all questions with changes, each with `REPLACED`.
   *
   * @param answers The answers of the form, or earlier results of this method.
   * @param isStep Whether the answers will be submitted: then answers that were only saved are included.
   */
  findNew(attempt: string, answers: CoreQuestionAnswers, isStep = false): CoreQuestionAnswers {
    const questions = [...groupAnswers(answers)].map(([slot, own]) => {
      const shown = this.find(attempt, slot);

      return { own, shown, isNew: isNew(own, shown, isStep) };
    });
    const isAnyNew = isStep || questions.some(one => one.isNew);

    return Object.assign(
      {},
      ...questions
        .filter(one => one.isNew || (isAnyNew && isUnseen(one.own, one.shown)))
        .map(({ own, shown }) => ({
          ...(shown && { [getPrefix(own) + REPLACED]: JSON.stringify(shown.replaced) }),
          ...own,
        })),
    );
  }

  /** Ignores the new answers to questions that were answered elsewhere. */
  giveUpRivals(attempt: string): void {
    for (const shown of this.attempts.get(attempt)?.values() ?? []) {
      shown.isGivenUp ||= !!shown.rival;
    }
  }
}

export function nameAttempt(attemptId: number, siteId: string): string {
  return `${siteId}/${attemptId}`;
}

/** The slots of the questions that some answers belong to. */
export function getSlots(answers: CoreQuestionAnswers): number[] {
  return [...new Set(Object.keys(answers).map(getQuestionSlotFromName))].filter(slot => slot !== -1);
}

/** By the slots of their questions. Values that belong to no question are left out. */
export function groupAnswers(answers: CoreQuestionAnswers): Map<number, CoreQuestionAnswers> {
  const groups = new Map<number, CoreQuestionAnswers>();
  for (const [name, value] of Object.entries(answers)) {
    const slot = getQuestionSlotFromName(name);
    if (slot !== -1) {
      groups.set(slot, { ...groups.get(slot), [name]: value });
    }
  }

  return groups;
}

/** The site's answers when the user started to answer a question. Undefined if unknown. */
export function readReplaced(own: CoreQuestionAnswers): CoreQuestionAnswers | undefined {
  const replaced = Object.entries(own).find(([name]) => removeQuestionPrefix(name) === REPLACED)?.[1];

  return replaced ? JSON.parse(String(replaced)) : undefined;
}

export function withoutReplaced(answers: CoreQuestionAnswers): CoreQuestionAnswers {
  return Object.fromEntries(
    Object.entries(answers).filter(([name]) => removeQuestionPrefix(name) !== REPLACED),
  );
}

function isNew(own: CoreQuestionAnswers, shown?: AddonModQuizShownQuestion, isStep?: boolean): boolean {
  if (!shown || readReplaced(own)) {
    return true;
  }

  return !shown.isGivenUp && (shown.hasChanged(own) || (!!isStep && !!shown.saved));
}

/** An unchecked box may send 0 or nothing. */
function isNothing(value: CoreQuestionAnswerValue): boolean {
  return !value || value === '0';
}

function isUnseen(own: CoreQuestionAnswers, shown?: AddonModQuizShownQuestion): boolean {
  return getPrefix(own) + SEEN in own && !shown?.saved && getStateOrUnknown(shown?.question.state).active;
}

function getPrefix(own: CoreQuestionAnswers): string {
  const [name] = Object.keys(own);

  return name.slice(0, name.length - removeQuestionPrefix(name).length);
}
