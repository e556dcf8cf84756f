import { Component, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreAppProvider } from '@providers/app';
import { CoreNavParams, CoreNavStack } from '@providers/navigator';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { AddonModAssignSubmissionComponent } from '../../components/submission/submission';
import { AddonModAssignProvider } from '../../providers/assign';

/** The submission of a participant, with the form for its grade. */
@Component({
  selector: 'page-addon-mod-assign-submission-review',
  templateUrl: './submission-review.html',
  imports: [AddonModAssignSubmissionComponent, PAGE_PARTS],
})
export class AddonModAssignSubmissionReviewPage implements OnInit {
  private readonly params = inject(CoreNavParams);
  private readonly app = inject(CoreAppProvider);
  private readonly assigns = inject(AddonModAssignProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly nav = inject(CoreNavStack);

  readonly moduleId: number = this.params.get('moduleId');
  readonly courseId: number = this.params.get('courseId');
  /** Whose submission it is. */
  readonly submitId: number = this.params.get('submitId');
  /** The number that stands for the user, where the grader doesn't learn who it is. */
  readonly blindId?: number = this.params.get('blindId');
  readonly showGrade = !!this.params.get('showGrade');
  title = '';

  @ViewChild(AddonModAssignSubmissionComponent)
  private readonly submissionComponent?: AddonModAssignSubmissionComponent;
  private isSaving = false;
  private forceLeave = false;

  get canSaveGrades(): boolean {
    return !!this.submissionComponent?.canSaveGrades;
  }

  get loaded(): boolean {
    return !!this.submissionComponent?.loaded;
  }

  async ngOnInit(): Promise<void> {
    // The submission says so when it fails.
    const assign = await this.assigns.getAssignment(this.courseId, this.moduleId).catch(() => undefined);
    this.title = assign?.name ?? '';
  }

  ionViewDidEnter(): void {
    this.submissionComponent?.ionViewDidEnter();
  }

  ionViewDidLeave(): void {
    this.submissionComponent?.ionViewDidLeave();
  }

  async ionViewCanLeave(): Promise<void> {
    if (!this.forceLeave) {
      await this.submissionComponent?.canLeave();
    }
  }

  async submitGrade(): Promise<void> {
    // With the second tap of two, the page would go before anybody knows what becomes of the grade.
    if (this.isSaving) {
      return;
    }
    this.isSaving = true;
    try {
      await this.submissionComponent?.submitGrade();
    } catch (error) {
      void this.domUtils.showErrorModalDefault(error, 'core.error', true);

      return;
    } finally {
      this.isSaving = false;
    }
    // Beside the list it stays.
    if (!this.app.isWide()) {
      this.forceLeave = true;
      await this.nav.pop();
    }
  }

  async refreshSubmission(refresher?: IonRefresher): Promise<void> {
    await this.submissionComponent?.invalidateAndRefresh();
    void refresher?.complete();
  }
}
