import { getQuestionSlotFromName, removeQuestionPrefix } from '@core/question/providers/answer-names';
import { getAnswersFromHtml, getBoxNames, hasAnswers } from '@core/question/providers/helper/fields';
import { getStateOrUnknown } from '@core/question/providers/states';
import type { CoreQuestionAnswerValue, CoreQuestionAnswers } from '@core/question/types';
import type { AddonModQuizQuestion } from '../site-functions';

/**
 * Stands among the new answers to a question, wherever they are kept, and never goes to the site: JSON of what that had when
 * their writer began. They take the place of nothing else.
 */
export const REPLACED = ':replaced';

/** Tells that an information was on the screen. */
const SEEN = '-seen';

/** A question of an attempt, as its user has it on the screen. Its HTML is only read when somebody answers. */
export class AddonModQuizShownQuestion {
  /** What was sent and the site only keeps for the time being: it goes along with the next step. */
  saved?: CoreQuestionAnswers;
  /** What was answered elsewhere meanwhile, as its user has been told. */
  rival?: CoreQuestionAnswers;
  /** Whether its user has got the new answer back, and goes on without it. */
  isGivenUp = false;

  private heldAnswers?: CoreQuestionAnswers;
  private boxNames?: ReadonlySet<string>;

  /**
   * @param question As the site gave it.
   * @param html The same with what waits on the device.
   * @param replacedAnswers What the site had when that was answered.
   */
  constructor(
    readonly question: AddonModQuizQuestion,
    private readonly html = question.html,
    private replacedAnswers?: CoreQuestionAnswers,
  ) {}

  /** What its fields held when it came, or when they last got where they belong. */
  get held(): CoreQuestionAnswers {
    return (this.heldAnswers ??= getAnswersFromHtml(this.html));
  }

  /** What the site had then. */
  get replaced(): CoreQuestionAnswers {
    return (this.replacedAnswers ??= getAnswersFromHtml(this.question.html));
  }

  hasChanged(own: CoreQuestionAnswers): boolean {
    return Object.entries(own).some(([name, value]) => {
      const before = this.held[name] ?? '';

      return before !== value && !(isNothing(before) && isNothing(value) && this.isBox(name));
    });
  }

  /** Its answers have got to the device. */
  noteHeld(held: CoreQuestionAnswers): void {
    this.heldAnswers = held;
  }

  /**
   * The site has taken its answers.
   *
   * @param held As the form had them.
   * @param isStep Whether the question has gone on with them.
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
 * Tells what is new on a page of an attempt: what its user has changed on this device. Whatever sends or keeps answers asks
 * it, and leaves alone all other questions: they may have been answered elsewhere since.
 */
export class AddonModQuizShownQuestions {
  private readonly attempts = new Map<string, Map<number, AddonModQuizShownQuestion>>();

  /** Their page has come anew. */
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
   * Gives the answers to all questions with something new, each with `REPLACED`.
   *
   * @param answers Those of the form, or what was found in it before.
   * @param isStep Whether the questions go on with them: then what was only saved counts too.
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

  /** Questions whose answers wait for a word of their user: somebody has answered them elsewhere. */
  giveUpRivals(attempt: string): void {
    for (const shown of this.attempts.get(attempt)?.values() ?? []) {
      shown.isGivenUp ||= !!shown.rival;
    }
  }
}

export function nameAttempt(attemptId: number, siteId: string): string {
  return `${siteId}/${attemptId}`;
}

/** Of the questions that some answers belong to. */
export function getSlots(answers: CoreQuestionAnswers): number[] {
  return [...new Set(Object.keys(answers).map(getQuestionSlotFromName))].filter(slot => slot !== -1);
}

/** By the slots of their questions. What belongs to none is left out. */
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

/** What the site had when the writer of some answers to a question began. Undefined where that isn't known. */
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

/** An empty box may send 0 or nothing. */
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
