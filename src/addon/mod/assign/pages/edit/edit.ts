import { Component, ElementRef, OnInit, QueryList, ViewChild, ViewChildren, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CorePageForm } from '@classes/page-form';
import { CoreSyncHold } from '@classes/sync-hold';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/helper';
import { CORE_WORK_OUTDATED } from '@core/offlinework/classes/work-sender';
import { CoreTextContextDirective, getActivityPlace } from '@directives/text-context';
import { CoreEventsProvider } from '@providers/events';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { AddonModAssignStatementComponent } from '../../components/statement/statement';
import { AddonModAssignSubmissionPluginComponent } from '../../components/submission-plugin/submission-plugin';
import { AddonModAssignProvider, AddonModAssignSubmissionEventData } from '../../providers/assign';
import { AddonModAssignHelperProvider } from '../../providers/helper';
import { AddonModAssignSubmissionReader } from '../../providers/submission-reader';
import { AddonModAssignSyncProvider } from '../../providers/sync';
import type { AddonModAssignEditView } from '../../providers/views';

/** Milliseconds until a spinner is shown while the form is checked for changes. */
const PATIENCE = 100;

/** The form for a submission. */
@Component({
  selector: 'page-addon-mod-assign-edit',
  templateUrl: './edit.html',
  imports: [
    AddonModAssignStatementComponent,
    AddonModAssignSubmissionPluginComponent,
    CoreLoadFailureComponent,
    CoreTextContextDirective,
    PAGE_PARTS,
  ],
})
export class AddonModAssignEditPage implements OnInit {
  private readonly params = inject(CoreNavParams);
  private readonly assigns = inject(AddonModAssignProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly events = inject(CoreEventsProvider);
  private readonly helper = inject(AddonModAssignHelperProvider);
  private readonly reader = inject(AddonModAssignSubmissionReader);
  private readonly sites = inject(CoreSitesProvider);
  private readonly tellLoadFailure = injectLoadFailureTeller();
  private readonly translate = inject(TranslateService);
  private readonly uploader = inject(CoreFileUploaderHelperProvider);
  private readonly siteId = this.sites.getCurrentSiteId();
  private readonly userId = this.sites.getCurrentSiteUserId();
  private readonly syncHold = new CoreSyncHold(
    AddonModAssignProvider.COMPONENT,
    inject(AddonModAssignSyncProvider),
  );
  private readonly form = new CorePageForm({
    ids: ['moduleId'],
    getElement: () => this.formElement,
    hasChanged: () => this.hasDataChanged().catch(() => true),
    clear: () => this.clearFiles(),
    syncHold: this.syncHold,
  });

  readonly moduleId: number = this.params.get('moduleId');
  readonly courseId: number = this.params.get('courseId');
  title: string = this.translate.instant('addon.mod_assign.editsubmission');
  /** The data for the form. Undefined until loaded. */
  view?: AddonModAssignEditView;
  protected readonly textContext = getActivityPlace(
    AddonModAssignProvider.COMPONENT,
    this.moduleId,
    this.courseId,
    true,
  );
  submissionStatementAccepted = false;
  loaded = false;
  /** Whether the text is a draft that would replace what others in the team have written since. */
  protected hasOutdatedDraft = false;

  @ViewChild('editSubmissionForm') private readonly formElement?: ElementRef<HTMLFormElement>;
  @ViewChildren(AddonModAssignSubmissionPluginComponent)
  private readonly plugins!: QueryList<AddonModAssignSubmissionPluginComponent>;

  constructor() {
    // A loaded form isn't reloaded, because the entered values would be lost.
    reloadWhenSessionIsBack(() => !this.view && this.fetchAssignment());
  }

  ngOnInit(): void {
    void this.fetchAssignment();
  }

  async fetchAssignment(): Promise<void> {
    this.loaded = false;
    const { courseId, moduleId, siteId } = this;
    try {
      const { id, name } = await this.assigns.getAssignment(courseId, moduleId, false, siteId);
      this.title = name;
      await this.syncHold.begin(id);
      this.view = await this.reader.getSubmissionToEdit(courseId, moduleId, siteId);
    } catch (error) {
      this.tellLoadFailure(error, 'core.course.errorgetmodule');
    }
    this.loaded = true;
  }

  async save(): Promise<void> {
    const { view } = this;
    if (view) {
      await this.form.send('addon.mod_assign.errorsave', async () => {
        await this.saveSubmission(view);
        await this.form.leave();
      });
    }
  }

  private async saveSubmission(view: AddonModAssignEditView): Promise<void> {
    const { assign, userSubmission, submissionStatement, allowOffline } = view;
    if (submissionStatement && !this.submissionStatementAccepted) {
      throw this.translate.instant('addon.mod_assign.acceptsubmissionstatement');
    }
    const { inputData, size } = await this.readForm(view);
    await this.uploader.confirmUploadFile(size, true, allowOffline);
    if (this.hasOutdatedDraft) {
      await this.domUtils.showConfirm({ key: 'addon.mod_assign.confirmreplacesubmission' });
      this.hasOutdatedDraft = false;
    }

    const isOnSite = await this.send(inputData, userSubmission.timemodified).catch(async error => {
      if (error?.errorcode !== CORE_WORK_OUTDATED) {
        throw error;
      }
      await this.domUtils.showConfirm({ key: 'addon.mod_assign.confirmreplacesubmission' });

      return this.send(inputData);
    });
    if (isOnSite === undefined) {
      return;
    }
    const { siteId, userId } = this;
    this.form.saved(isOnSite);
    const data: AddonModAssignSubmissionEventData = {
      assignmentId: assign.id,
      submissionId: userSubmission.id,
      userId,
    };
    this.events.trigger(AddonModAssignProvider.SUBMISSION_SAVED_EVENT, data, siteId);
    if (!assign.submissiondrafts) {
      this.events.trigger(AddonModAssignProvider.SUBMITTED_FOR_GRADING_EVENT, data, siteId);
    }
  }

  /** The values of the form when all parts are ready, and the number of bytes to upload. */
  private async readForm({
    assign,
    userSubmission,
  }: AddonModAssignEditView): Promise<{ inputData: Record<string, any>; size: number }> {
    const modal = this.domUtils.showModalLoading();
    try {
      // If a part was saved while it is still loading, its data on the site would be deleted.
      await Promise.all(this.plugins.map(plugin => plugin.whenReady()));
      const inputData = this.getInputData();
      const size = await this.helper
        .getSubmissionSizeForEdit(assign, userSubmission, inputData)
        .catch(() => -1);

      return { inputData, size };
    } finally {
      void modal.dismiss();
    }
  }

  /**
   * @param timemodified The time of the last change on the site that the user knows about. If missing, any version on the
   * site is replaced.
   * @returns Whether it was sent; undefined if there was nothing to save.
   */
  private send(inputData: Record<string, any>, timemodified?: number): Promise<boolean | undefined> {
    const { siteId, userId } = this;
    const { assign, userSubmission, allowOffline } = this.view!;

    return this.form.cover(() =>
      this.assigns.saveSubmission(
        assign.id,
        this.courseId,
        offline =>
          this.helper.prepareSubmissionData(assign, userSubmission, inputData, offline, userId, siteId),
        allowOffline,
        timemodified,
        !!assign.submissiondrafts,
        userId,
        siteId,
      ),
    );
  }

  private async hasDataChanged(): Promise<boolean> {
    if (!this.view) {
      return false;
    }
    const { assign, userSubmission } = this.view;
    // Parts that are still loading, or couldn't be loaded, can't have been changed.
    const plugins = this.plugins.filter(({ isReady }) => isReady).map(({ plugin }) => plugin!);
    const submission = { ...userSubmission, plugins };
    let modal: ReturnType<CoreDomUtilsProvider['showModalLoading']> | undefined;
    const timeout = setTimeout(() => (modal = this.domUtils.showModalLoading()), PATIENCE);
    try {
      return await this.helper.hasSubmissionDataChanged(assign, submission, this.getInputData());
    } finally {
      clearTimeout(timeout);
      void modal?.dismiss();
    }
  }

  private clearFiles(): void {
    if (this.view) {
      const { assign, userSubmission } = this.view;
      this.helper.clearSubmissionPluginTmpData(assign, userSubmission, this.getInputData());
    }
  }

  private getInputData(): Record<string, any> {
    return this.domUtils.getDataFromForm(this.formElement?.nativeElement);
  }
}
