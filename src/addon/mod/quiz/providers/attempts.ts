import { inject } from '@angular/core';
import { WHOEVER_ASKS, getCachePreSets } from '@classes/site/presets';
import { getQuestionSlotFromName } from '@core/question/providers/answer-names';
import { CoreQuestionHelperProvider } from '@core/question/providers/helper';
import type { CoreQuestionAnswers } from '@core/question/types';
import { getQuestionSequenceCheckFromHtml, hasAnswers } from '@core/question/providers/helper/fields';
import { allPromises } from '@providers/utils/async';
import { convertToElement } from '@providers/utils/text/html';
import { isWebServiceError } from '@providers/utils/utils/errors';
import {
  AddonModQuizAttemptData,
  AddonModQuizAttemptRecord,
  AddonModQuizPageParams,
  AddonModQuizPreflightData,
  AddonModQuizProcessParams,
  AddonModQuizQuestion,
  AddonModQuizQuizData,
  AddonModQuizSaveParams,
  AddonModQuizStartAnswer,
  AddonModQuizStartParams,
  GET_ATTEMPT_DATA,
  PROCESS_ATTEMPT,
  SAVE_ATTEMPT,
  START_ATTEMPT,
} from '../site-functions';
import { AddonModQuizAttemptWrites } from './attempt-writes';
import { AddonModQuizReads, toNamedValues } from './reads';
import { getPagesFromLayout, getPagesOfSlots, isAttemptFinished, isNavigationSequential } from './rules';
import { AddonModQuizSentSteps } from './sent-steps';
import { AddonModQuizShownQuestions } from './shown-questions';

/** What the form of a page holds. */
interface AnsweredPage {
  quiz: AddonModQuizQuizData;
  attempt: AddonModQuizAttemptRecord;
  answers: CoreQuestionAnswers;
  preflightData: AddonModQuizPreflightData;
  siteId: string;
}

/** The attempts of users: their questions, and what is answered. */
export abstract class AddonModQuizAttempts extends AddonModQuizReads {
  private readonly questionHelper = inject(CoreQuestionHelperProvider);
  /** Attempts of which the site has refused a page, as their users know: they may insist. */
  private readonly refused = new Set<string>();
  private readonly shown = new AddonModQuizShownQuestions();
  private readonly steps = new AddonModQuizSentSteps();
  private readonly writes = new AddonModQuizAttemptWrites();

  /** Fails with the site's reason when it lets nobody begin. */
  async startAttempt(
    quizId: number,
    preflightData: AddonModQuizPreflightData = {},
    forceNew = false,
    siteId?: string,
  ): Promise<AddonModQuizAttemptRecord> {
    const site = await this.sites.getSite(siteId);
    const params: AddonModQuizStartParams = {
      quizid: quizId,
      preflightdata: toNamedValues(preflightData),
      forcenew: forceNew ? 1 : 0,
    };
    try {
      const answer = await site.write<AddonModQuizStartAnswer | undefined>(START_ATTEMPT, params);
      if (answer?.warnings?.length || !answer?.attempt) {
        throw answer?.warnings?.[0] ?? null;
      }

      return answer.attempt;
    } finally {
      // Also after a failure: it may have begun, and only the site's word on that got lost.
      await allPromises([
        this.invalidateAttemptAccessInformation(quizId, siteId),
        this.invalidateUserAttemptsForUser(quizId, siteId),
      ]).catch(() => undefined);
    }
  }

  /**
   * Gives a page of an attempt. Whoever shows it of an attempt that is played online needs `ignoreCache`: a stored page has
   * older answers, which would be sent again.
   */
  async getAttemptData(
    attemptId: number,
    page: number,
    preflightData: AddonModQuizPreflightData,
    offline = false,
    ignoreCache = false,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<AddonModQuizAttemptData> {
    const data = await this.readPage(attemptId, page, preflightData, offline, ignoreCache, siteId);
    this.shown.note(nameAttempt(attemptId, siteId), data.questions);
    if (ignoreCache && !offline) {
      const slots = data.questions.map(({ slot }) => slot);
      await this.steps.forget(attemptId, slots, siteId);
    }

    return data;
  }

  /**
   * Gives questions by their slots. Of a quiz without a way back, pages before the current one are left out.
   *
   * @param pages All when absent.
   */
  async getAllQuestionsData(
    quiz: AddonModQuizQuizData,
    attempt: AddonModQuizAttemptRecord,
    preflightData: AddonModQuizPreflightData,
    pages: readonly number[] = getPagesFromLayout(attempt.layout),
    offline = false,
    ignoreCache = false,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<Record<number, AddonModQuizQuestion>> {
    const first = isNavigationSequential(quiz) ? attempt.currentpage : 0;
    const read = await Promise.all(
      pages
        .filter(page => page >= first)
        .map(page => this.readPage(attempt.id, page, preflightData, offline, ignoreCache, siteId)),
    );

    return Object.fromEntries(
      read.flatMap(({ questions }) => questions.map(question => [question.slot, question])),
    );
  }

  /**
   * Keeps answers without handing anything in. Fails whenever they aren't kept.
   *
   * @param answers As the form has them, offline and online.
   */
  saveAttempt(
    quiz: AddonModQuizQuizData,
    attempt: AddonModQuizAttemptRecord,
    answers: CoreQuestionAnswers,
    preflightData: AddonModQuizPreflightData,
    offline = false,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<void> {
    const page: AnsweredPage = { quiz, attempt, answers, preflightData, siteId };
    const save = async (): Promise<void> => {
      if (offline) {
        return this.processAttemptOffline(page, false);
      }
      await this.send(page, false, async data => {
        const site = await this.sites.getSite(siteId);
        const params: AddonModQuizSaveParams = {
          attemptid: attempt.id,
          data: toNamedValues(data),
          preflightdata: toNamedValues(preflightData),
        };
        await site.write(SAVE_ATTEMPT, params);
        await this.forgetStoredPages(attempt.id, siteId);
      });
    };

    return this.writes.take(nameAttempt(attempt.id, siteId), save, true);
  }

  /**
   * Takes the answers of a page that is left, checked or handed in.
   *
   * @param data The answers as the form has them, offline and online, and the button that was pressed.
   * @param finish Whether the user hands the attempt in.
   * @param timeUp Whether the time has run out. The site decides what that means; offline, the attempt is handed in.
   */
  processAttempt(
    quiz: AddonModQuizQuizData,
    attempt: AddonModQuizAttemptRecord,
    data: CoreQuestionAnswers,
    preflightData: AddonModQuizPreflightData,
    finish = false,
    timeUp = false,
    offline = false,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<void> {
    const page: AnsweredPage = { quiz, attempt, answers: data, preflightData, siteId };
    const process = async (): Promise<void> => {
      if (offline) {
        return this.processAttemptOffline(page, finish || timeUp);
      }
      await this.send(page, true, async ready => {
        try {
          await this.processAttemptOnline(attempt.id, ready, preflightData, finish, timeUp, siteId);
        } catch (error) {
          const mayBeDone = isWebServiceError(error) && finish && !Object.keys(data).length;
          if (!mayBeDone || !(await this.isOver(quiz, attempt, siteId))) {
            throw error;
          }
          // It was handed in before, and only the site's word on that got lost.
        }
      });
    };

    return this.writes.take(nameAttempt(attempt.id, siteId), process);
  }

  /** @param data Answers that are ready for the site. */
  async processAttemptOnline(
    attemptId: number,
    data: CoreQuestionAnswers,
    preflightData: AddonModQuizPreflightData,
    finish = false,
    timeUp = false,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<void> {
    const site = await this.sites.getSite(siteId);
    const params: AddonModQuizProcessParams = {
      attemptid: attemptId,
      data: toNamedValues(data),
      finishattempt: finish ? 1 : 0,
      timeup: timeUp ? 1 : 0,
      preflightdata: toNamedValues(preflightData),
    };
    await site.write(PROCESS_ATTEMPT, params);
    await this.forgetStoredPages(attemptId, siteId);
  }

  /**
   * Whether the site refuses answers because it has just got them: browsers repeat what breaks off.
   *
   * @param data What was sent.
   */
  async hasArrived(
    quiz: AddonModQuizQuizData,
    attempt: AddonModQuizAttemptRecord,
    data: CoreQuestionAnswers,
    preflightData: AddonModQuizPreflightData,
    siteId: string,
  ): Promise<boolean> {
    const page: AnsweredPage = { quiz, attempt, answers: data, preflightData, siteId };
    const now = await this.readAnswered(page).catch((): Record<number, AddonModQuizQuestion> => ({}));
    const questions = getSlots(data).map((slot): AddonModQuizQuestion | undefined => now[slot]);
    const isStep = (question?: AddonModQuizQuestion): boolean => {
      const check = question && getQuestionSequenceCheckFromHtml(question.html);

      return !!check && String(data[check.name]) !== check.value;
    };

    return questions.every(question => question && hasAnswers(question.html, data)) && questions.some(isStep);
  }

  private async processAttemptOffline(page: AnsweredPage, finish: boolean): Promise<void> {
    const { quiz, attempt, answers, siteId } = page;
    const questions = await this.getQuestions(page);
    await this.offlineStore.saveAttemptAnswers(
      quiz,
      attempt,
      Object.fromEntries(questions.map(question => [question.slot, question])),
      answers,
      finish,
      siteId,
    );
  }

  /** @param isStep Whether the questions go on to their next step with it. */
  private async send(
    page: AnsweredPage,
    isStep: boolean,
    write: (data: CoreQuestionAnswers) => Promise<void>,
  ): Promise<void> {
    const { quiz, attempt, answers, preflightData, siteId } = page;
    const name = nameAttempt(attempt.id, siteId);
    const data = await this.makeReady(page, isStep && this.refused.delete(name));
    // Before: the app may be closed while it waits for the site.
    const steps = isStep ? await this.steps.note(attempt.id, getSlots(answers), siteId) : [];
    try {
      await write(data);
    } catch (error) {
      if (!isStep || !isWebServiceError(error)) {
        throw error;
      }
      if (!(await this.hasArrived(quiz, attempt, data, preflightData, siteId))) {
        await this.steps.forget(attempt.id, steps, siteId);
        this.refused.add(name);
        throw error;
      }
    }
  }

  private async readPage(
    attemptId: number,
    page: number,
    preflightData: AddonModQuizPreflightData,
    offline: boolean,
    ignoreCache: boolean,
    siteId: string,
  ): Promise<AddonModQuizAttemptData> {
    const site = await this.sites.getSite(siteId);
    const params: AddonModQuizPageParams = {
      attemptid: attemptId,
      page,
      preflightdata: toNamedValues(preflightData),
    };

    return site.read(GET_ATTEMPT_DATA, params, {
      cacheKey: this.getAttemptDataCacheKey(attemptId, page),
      ...WHOEVER_ASKS,
      ...getCachePreSets(offline, ignoreCache),
    });
  }

  /** Those that a page has just shown are known. */
  private async getQuestions({
    quiz,
    attempt,
    answers,
    preflightData,
    siteId,
  }: AnsweredPage): Promise<AddonModQuizQuestion[]> {
    const slots = getSlots(answers);
    const shown = this.shown.find(nameAttempt(attempt.id, siteId), slots);
    const pages = getPagesOfSlots(attempt.layout, slots);

    return (
      shown ??
      Object.values(await this.getAllQuestionsData(quiz, attempt, preflightData, pages, true, false, siteId))
    );
  }

  /**
   * Makes the answers of a form into what the site takes, at the step that it is at.
   *
   * @param insists Whether they take the place of what was answered elsewhere meanwhile.
   */
  private async makeReady(page: AnsweredPage, insists: boolean): Promise<CoreQuestionAnswers> {
    const { attempt, answers, siteId } = page;
    const questions = await this.getQuestions(page);
    const ready = await this.questionHelper.prepareAnswers(questions, { ...answers }, false, siteId);
    if (insists || (await this.steps.hasAny(attempt.id, getSlots(answers), siteId))) {
      const now = await this.readAnswered(page);
      for (const question of questions) {
        catchUp(ready, question, now[question.slot]);
      }
    }

    return ready;
  }

  /** The questions that were answered, as the site has them now. */
  private readAnswered({
    quiz,
    attempt,
    answers,
    preflightData,
    siteId,
  }: AnsweredPage): Promise<Record<number, AddonModQuizQuestion>> {
    const pages = getPagesOfSlots(attempt.layout, getSlots(answers));

    return this.getAllQuestionsData(quiz, attempt, preflightData, pages, false, true, siteId);
  }

  private async isOver(
    { id }: AddonModQuizQuizData,
    attempt: AddonModQuizAttemptRecord,
    siteId: string,
  ): Promise<boolean> {
    const attempts = await this.getUserAttempts(id, 'all', true, false, true, siteId);

    return attempts.some(one => one.id === attempt.id && isAttemptFinished(one.state));
  }

  /** What was answered on a page isn't in what is stored of it. */
  private async forgetStoredPages(attemptId: number, siteId: string): Promise<void> {
    await this.invalidateAttempt(attemptId, siteId).catch(() => undefined);
  }
}

/** Has answers follow the last step that the site has recorded. A button that is gone was pressed before. */
function catchUp(
  answers: CoreQuestionAnswers,
  shown: AddonModQuizQuestion,
  now?: AddonModQuizQuestion,
): void {
  const check = now && getQuestionSequenceCheckFromHtml(now.html);
  if (check && check.name in answers) {
    answers[check.name] = check.value;
  }
  const offered = findButtons(now);
  for (const name of findButtons(shown).filter(button => !offered.includes(button))) {
    delete answers[name];
  }
}

function findButtons(question?: AddonModQuizQuestion): string[] {
  const buttons = convertToElement(question?.html).querySelectorAll<HTMLInputElement>(
    '[type="submit"]:enabled',
  );

  return Array.from(buttons, ({ name }) => name);
}

function nameAttempt(attemptId: number, siteId: string): string {
  return `${siteId}/${attemptId}`;
}

/** Of the questions that some answers belong to. */
function getSlots(answers: CoreQuestionAnswers): number[] {
  return [...new Set(Object.keys(answers).map(getQuestionSlotFromName))].filter(slot => slot !== -1);
}
