import { Component, Injector, Input, OnInit, inject, runInInjectionContext } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { readBeforeNo, readToShow } from '@classes/site/reading';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { PAGE_PARTS } from '@components/page-parts';
import { reloadWhenCompletionChanges } from '@core/course/classes/completion-signal';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toNumber } from '@providers/utils/utils/flags';
import { AddonCourseCompletionProvider } from '../../providers/coursecompletion';
import { AddonCourseCompletionStatusRecord, CRITERION_SELF, NOT_TRACKED } from '../../site-functions';

/** The completion of a course by a user: the criteria, and which of them are met. */
@Component({
  selector: 'addon-course-completion-report',
  templateUrl: './report.html',
  styleUrl: './report.scss',
  imports: [CoreFormatDatePipe, CoreLoadFailureComponent, CoreNavBarButtonsComponent, IonCard, PAGE_PARTS],
})
export class AddonCourseCompletionReportComponent implements OnInit {
  @Input({ transform: toNumber }) courseId!: number;
  /** The current user if absent. */
  @Input({ transform: toNumber }) userId?: number;

  completionLoaded = false;
  protected hasFailed = false;
  /** Whether the site tracks completion for this user in this course. */
  tracked = true;
  completion?: AddonCourseCompletionStatusRecord;
  /** Translation key. */
  statusText = '';
  /** Whether users can mark the course as completed themselves. */
  showSelfComplete = false;

  private readonly completionProvider = inject(AddonCourseCompletionProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly injector = inject(Injector);
  private readonly ownId = inject(CoreSitesProvider).getCurrentSiteUserId();
  private readonly tellLoadFailure = injectLoadFailureTeller();
  /** The number of the newest load. Answers to earlier ones are ignored. */
  private lastLoad = 0;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshCompletion());
  }

  async ngOnInit(): Promise<void> {
    this.userId ||= this.ownId;
    runInInjectionContext(this.injector, () =>
      reloadWhenCompletionChanges(this, this.courseId, () => this.refreshCompletion()),
    );
    await this.fetchCompletion();
  }

  async refreshCompletion(refresher?: IonRefresher): Promise<void> {
    await this.completionProvider
      .invalidateCourseCompletion(this.courseId, this.userId)
      .catch(() => undefined);
    await this.fetchCompletion();
    void refresher?.complete();
  }

  async fetchCompletion(): Promise<void> {
    const load = ++this.lastLoad;
    const isLatest = (): boolean => load === this.lastLoad;
    try {
      await readToShow(() => this.readCompletion(isLatest));
    } catch (error: any) {
      if (!isLatest()) {
        return;
      }
      this.tracked = !NOT_TRACKED.includes(error?.errorcode);
      this.hasFailed = this.tracked;
      if (this.tracked) {
        this.tellLoadFailure(error, 'addon.coursecompletion.couldnotloadreport');
      }
    } finally {
      this.completionLoaded = true;
    }
  }

  async completeCourse(): Promise<void> {
    const modal = this.domUtils.showModalLoading('core.sending', true);
    try {
      await this.completionProvider.markCourseAsSelfCompleted(this.courseId);
      await this.refreshCompletion();
    } catch (error) {
      // The site may have done it, and only its answer was lost.
      await this.refreshCompletion();
      if (this.showSelfComplete) {
        void this.domUtils.showErrorModalDefault(error, 'addon.coursecompletion.couldnotcomplete', true);
      }
    } finally {
      void modal.dismiss();
    }
  }

  private async readCompletion(isLatest: () => boolean): Promise<void> {
    const completion = await readBeforeNo(
      () => this.completionProvider.getCompletion(this.courseId, this.userId),
      stored => this.userId !== this.ownId || stored.completed || canCompleteOneself(stored),
    );
    if (isLatest()) {
      this.showCompletion(completion);
    }
  }

  private showCompletion(completion: AddonCourseCompletionStatusRecord): void {
    const { completed, completions } = completion;
    this.completion = completion;
    this.tracked = true;
    this.hasFailed = false;
    this.statusText = completed
      ? 'addon.coursecompletion.completed'
      : completions.some(({ complete }) => complete)
        ? 'addon.coursecompletion.inprogress'
        : 'addon.coursecompletion.notyetstarted';
    this.showSelfComplete = this.userId === this.ownId && !completed && canCompleteOneself(completion);
  }
}

function canCompleteOneself({ completions }: AddonCourseCompletionStatusRecord): boolean {
  return completions.some(({ type, complete }) => type === CRITERION_SELF && !complete);
}
