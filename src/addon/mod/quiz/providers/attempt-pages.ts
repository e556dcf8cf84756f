import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { WHOEVER_ASKS, getCachePreSets } from '@classes/site/presets';
import { hasBasicAnswers } from '@core/question/providers/answer-names';
import { fillFields, getQuestionSequenceCheckFromHtml } from '@core/question/providers/helper/fields';
import { STATES, STATUS_TEXTS } from '@core/question/providers/states';
import type { CoreQuestionAnswers } from '@core/question/types';
import {
  AddonModQuizAttemptData,
  AddonModQuizAttemptRecord,
  AddonModQuizPageParams,
  AddonModQuizPreflightData,
  AddonModQuizQuestion,
  AddonModQuizQuizData,
  GET_ATTEMPT_DATA,
} from '../site-functions';
import { AddonModQuizReads, toNamedValues } from './reads';
import { ATTEMPT_OVERDUE, getPagesFromLayout, getPagesOfSlots, isNavigationSequential } from './rules';
import { AddonModQuizSentAnswer, AddonModQuizSentAnswers } from './sent-answers';
import {
  AddonModQuizShownQuestion,
  AddonModQuizShownQuestions,
  getSlots,
  nameAttempt,
} from './shown-questions';

/** What the form of a page holds. */
export interface AddonModQuizAnsweredPage {
  quiz: AddonModQuizQuizData;
  attempt: AddonModQuizAttemptRecord;
  answers: CoreQuestionAnswers;
  preflightData: AddonModQuizPreflightData;
  siteId: string;
}

/** The questions of attempts, and what is new in their answers. */
export abstract class AddonModQuizAttemptPages extends AddonModQuizReads {
  protected readonly sent = new AddonModQuizSentAnswers();
  protected readonly shown = new AddonModQuizShownQuestions();
  protected readonly translate = inject(TranslateService);

  /**
   * Gives a page of an attempt. Pass `ignoreCache` for an attempt that is played online: a stored page has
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
    if (offline) {
      await this.putBackAnswers(attemptId, data.questions, siteId);
    }
    await this.noteShown(attemptId, data.questions, offline, siteId);
    if (ignoreCache && !offline) {
      const slots = data.questions.map(({ slot }) => slot);
      await this.sent.forget(attemptId, siteId, slots);
    }

    return data;
  }

  /** What was sent from this device since the pages of an attempt were read, the newest last. */
  readSentAnswers(attemptId: number, siteId: string): Promise<AddonModQuizSentAnswer[]> {
    return this.sent.read(attemptId, siteId);
  }

  /** The same for the player, which sends the answers. */
  getPlayedPage(
    attemptId: number,
    page: number,
    preflightData: AddonModQuizPreflightData,
    offline: boolean,
    siteId: string,
  ): Promise<AddonModQuizAttemptData> {
    return this.getAttemptData(attemptId, page, preflightData, offline, !offline, siteId);
  }

  /** All questions with the states that they have reached by now, on the site or on the device. */
  async getPlayedSummary(
    attemptId: number,
    preflightData: AddonModQuizPreflightData,
    offline: boolean,
    siteId: string,
  ): Promise<AddonModQuizQuestion[]> {
    const questions = await this.getAttemptSummary(
      attemptId,
      preflightData,
      offline,
      !offline,
      false,
      siteId,
    );
    if (offline) {
      await this.putBackAnswers(attemptId, questions, siteId);
    }

    return questions;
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

  /** What is new among the answers of a form: see `AddonModQuizShownQuestions`. Without anything new it is empty. */
  findNewAnswers(attemptId: number, answers: CoreQuestionAnswers, siteId: string): CoreQuestionAnswers {
    return this.shown.findNew(nameAttempt(attemptId, siteId), answers);
  }

  /** For answers of `AddonModQuizRivalError` that their user has got back: the rest of the page can be sent. */
  giveUpRivals(attemptId: number, siteId: string): void {
    this.shown.giveUpRivals(nameAttempt(attemptId, siteId));
  }

  /** Questions as the site has them now, also on pages that are closed to the user. */
  async readQuestions(
    quiz: AddonModQuizQuizData,
    attempt: AddonModQuizAttemptRecord,
    preflightData: AddonModQuizPreflightData,
    slots: readonly number[],
    siteId: string,
  ): Promise<Record<number, AddonModQuizQuestion>> {
    if (isNavigationSequential(quiz) || attempt.state === ATTEMPT_OVERDUE) {
      // The site shows no earlier pages any more, or none at all, but it still takes their answers.
      const questions = await this.getAttemptSummary(attempt.id, preflightData, false, true, false, siteId);

      return Object.fromEntries(questions.map(question => [question.slot, question]));
    }
    const pages = getPagesOfSlots(attempt.layout, slots);

    return this.getAllQuestionsData(quiz, attempt, preflightData, pages, false, true, siteId);
  }

  /** Reads a page without showing it: unsent answers on the page on the screen still count as new. */
  async readPage(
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

  /** Has the questions of a page known, also after a start of the app. */
  protected async findShown(
    { quiz, attempt, answers, preflightData, siteId }: AddonModQuizAnsweredPage,
    offline: boolean,
  ): Promise<void> {
    const name = nameAttempt(attempt.id, siteId);
    const missing = getSlots(answers).filter(slot => !this.shown.find(name, slot));
    if (missing.length) {
      const pages = getPagesOfSlots(attempt.layout, missing);
      const stored = await this.getAllQuestionsData(quiz, attempt, preflightData, pages, true, false, siteId);
      const questions = Object.values(stored).filter(({ slot }) => missing.includes(slot));
      await this.noteShown(attempt.id, questions, offline, siteId);
    }
  }

  /**
   * Brings stored questions up to date, in place: with the answers that were sent from here since, while there was a connection,
   * and with the states that they have reached on the device.
   */
  private async putBackAnswers(
    attemptId: number,
    questions: AddonModQuizQuestion[],
    siteId: string,
  ): Promise<void> {
    const sent = await this.readSentAnswers(attemptId, siteId);
    for (const question of questions) {
      const own = sent.findLast(({ slot }) => slot === question.slot)?.answers;
      const check = getQuestionSequenceCheckFromHtml(question.html);
      if (own && check && String(own[check.name]) === check.value) {
        question.html = fillFields(question.html, own);
        if (question.state === STATES['todo'].name && hasBasicAnswers(own)) {
          const { name, status } = STATES['complete'];
          Object.assign(question, { state: name, status: this.translate.instant(STATUS_TEXTS[status]) });
        }
      }
    }
    await this.offlineStore.loadQuestionsLocalStates(attemptId, questions, siteId);
  }

  private async noteShown(
    attemptId: number,
    questions: readonly AddonModQuizQuestion[],
    offline: boolean,
    siteId: string,
  ): Promise<void> {
    const shown = offline
      ? await this.offlineStore.describeShown(attemptId, questions, siteId)
      : questions.map(question => new AddonModQuizShownQuestion(question));
    this.shown.note(nameAttempt(attemptId, siteId), shown);
  }
}
