import { BehaviorSubject, Observable } from 'rxjs';
import type { CoreQuestionHelperProvider } from '@core/question/providers/helper';
import type { CoreQuestionAnswers } from '@core/question/types';
import type { CoreLoggerProvider } from '@providers/logger';
import type { CoreModalRef, CoreNavigator } from '@providers/navigator';
import { isWebServiceError } from '@providers/utils/utils/errors';
import { AddonModQuizConnectionErrorComponent } from '../../components/connection-error/connection-error';
import type { AddonModQuizProvider } from '../../providers/quiz';
import type {
  AddonModQuizAttemptRecord,
  AddonModQuizPreflightData,
  AddonModQuizQuizData,
} from '../../site-functions';

/** The attempt whose answers are saved. */
export type AddonModQuizPlayed = [
  quiz: AddonModQuizQuizData,
  attempt: AddonModQuizAttemptRecord,
  preflightData: AddonModQuizPreflightData,
  offline: boolean,
  siteId: string,
];

/** The page whose answers are saved. */
export interface AddonModQuizAutoSavePage {
  /** The page's element, since other pages may have the same form and button. */
  readonly element: HTMLElement;
  /** Called after the answers were saved. */
  saved(answers: CoreQuestionAnswers): void;
  /**
   * Called if the site refuses the answers, or some of them. Saving is repeated, since other answers may be added, so
   * this may be called often with the same error.
   */
  refused(error: unknown): void;
}

/** Saves the answers of the shown page automatically: a while after a change, and again if that fails. */
export class AddonModQuizAutoSave {
  /** Milliseconds, both. The first check comes before the first comparison. */
  protected readonly CHECK_CHANGES_INTERVAL = 5000;
  private readonly firstCheckDelay = 2500;

  private readonly logger;
  private readonly errors = new BehaviorSubject(false);
  private previousAnswers?: CoreQuestionAnswers;
  private autoSaveTimeout?: ReturnType<typeof setTimeout>;
  private checkChangesInterval?: ReturnType<typeof setInterval>;
  private loadPreviousAnswersTimeout?: ReturnType<typeof setTimeout>;
  private popover?: Promise<CoreModalRef>;

  /** @param buttonSelector The element to which the error popover points. */
  constructor(
    private readonly page: AddonModQuizAutoSavePage,
    private readonly buttonSelector: string,
    loggers: CoreLoggerProvider,
    private readonly navigator: CoreNavigator,
    private readonly questionHelper: CoreQuestionHelperProvider,
    private readonly quizzes: AddonModQuizProvider,
  ) {
    this.logger = loggers.getInstance('AddonModQuizAutoSave');
  }

  /** Emits whether the last save has failed. */
  onError(): Observable<boolean> {
    return this.errors;
  }

  startCheckChangesProcess(...played: AddonModQuizPlayed): void {
    const [quiz] = played;
    if (this.checkChangesInterval || !quiz.autosaveperiod) {
      return;
    }
    this.previousAnswers = undefined;
    this.loadPreviousAnswersTimeout = setTimeout(() => this.checkChanges(...played), this.firstCheckDelay);
    this.checkChangesInterval = setInterval(() => this.checkChanges(...played), this.CHECK_CHANGES_INTERVAL);
  }

  /** A failed save isn't repeated any more either. A save that is already scheduled still runs. */
  stopCheckChangesProcess(): void {
    clearTimeout(this.loadPreviousAnswersTimeout);
    clearInterval(this.checkChangesInterval);
    this.loadPreviousAnswersTimeout = undefined;
    this.checkChangesInterval = undefined;
  }

  checkChanges(...played: AddonModQuizPlayed): void {
    if (this.autoSaveTimeout) {
      // The scheduled save will use the current values of the form.
      return;
    }
    const answers = this.getAnswers();
    const previous = this.previousAnswers;
    this.previousAnswers = answers;
    const isChanged = previous
      ? Object.entries(answers).some(([name, value]) => previous[name] !== value)
      : this.isNew(answers, ...played);
    if (isChanged) {
      this.setAutoSaveTimer(...played);
    }
  }

  setAutoSaveTimer(...played: AddonModQuizPlayed): void {
    const [quiz, attempt] = played;
    if (
      quiz.autosaveperiod &&
      !this.autoSaveTimeout &&
      !this.quizzes.isAttemptTimeNearlyOver(quiz, attempt)
    ) {
      this.autoSaveTimeout = setTimeout(() => void this.save(...played), quiz.autosaveperiod * 1000);
    }
  }

  cancelAutoSave(): void {
    clearTimeout(this.autoSaveTimeout);
    this.autoSaveTimeout = undefined;
  }

  async save(...played: AddonModQuizPlayed): Promise<void> {
    const [quiz, attempt, preflightData, offline, siteId] = played;
    const answers = this.getAnswers();
    this.cancelAutoSave();
    this.previousAnswers = answers;
    try {
      await this.quizzes.saveAttempt(quiz, attempt, answers, preflightData, offline, siteId);
      this.hideAutoSaveError();
      this.page.saved(answers);
    } catch (error: any) {
      this.logger.warn('Error auto-saving data.', error);
      if (!this.checkChangesInterval) {
        // The page is closed, or is sending its answers itself.
        return;
      }
      // If a firewall refuses a word in an answer, only the student can do something about it.
      if (isWebServiceError(error) || error?.isUnstorable) {
        this.hideAutoSaveError();
        this.page.refused(error);
      } else if (!this.errors.value) {
        this.errors.next(true);
        this.showAutoSaveError();
      }
      this.setAutoSaveTimer(...played);
    }
  }

  getAnswers(): CoreQuestionAnswers {
    const form = this.page.element.querySelector('form');

    return form ? this.questionHelper.getAnswersFromForm(form) : {};
  }

  /** @param event The tap that has opened it. */
  showAutoSaveError(event?: Event): void {
    if (this.popover) {
      return;
    }
    this.popover = this.navigator.openPopover(
      AddonModQuizConnectionErrorComponent,
      {},
      { event: event ?? this.pointAtButton() },
    );
    void this.popover.then(popover => popover.dismissed).finally(() => (this.popover = undefined));
  }

  hideAutoSaveError(): void {
    this.errors.next(false);
    this.closePopover();
  }

  closePopover(): void {
    void this.popover?.then(popover => popover.dismiss());
  }

  /**
   * Whether there are unsaved answers at the first check, for example entered before it, or after a failed attempt to
   * continue.
   */
  private isNew(answers: CoreQuestionAnswers, ...[, attempt, , , siteId]: AddonModQuizPlayed): boolean {
    return Object.keys(this.quizzes.findNewAnswers(attempt.id, answers, siteId)).length > 0;
  }

  private pointAtButton(): Event {
    const event = new CustomEvent('autosaveerror');
    this.page.element.querySelector(this.buttonSelector)?.dispatchEvent(event);

    return event;
  }
}
