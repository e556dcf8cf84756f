import { Component, ElementRef, ViewChild, inject } from '@angular/core';
import { CorePageForm } from '@classes/page-form';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { AddonModAssignFeedbackPluginComponent } from '../../components/feedback-plugin/feedback-plugin';
import { AddonModAssignFeedbackDelegate } from '../../providers/feedback-delegate';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSubmissionRecord,
} from '../../site-functions';

/** The form for one part of the feedback. Closes with the values of the form, by field name. */
@Component({
  selector: 'page-addon-mod-assign-edit-feedback-modal',
  templateUrl: './edit-feedback-modal.html',
  imports: [AddonModAssignFeedbackPluginComponent, CoreModalHeaderComponent, PAGE_PARTS],
})
export class AddonModAssignEditFeedbackModalPage {
  private readonly params = inject(CoreNavParams);
  readonly assign: AddonModAssignAssignmentRecord = this.params.get('assign');
  readonly submission: AddonModAssignSubmissionRecord = this.params.get('submission');
  readonly plugin?: AddonModAssignPluginData = this.params.get('plugin');
  /** The id of the user whose submission is graded. */
  readonly userId?: number = this.params.get('userId');

  @ViewChild('editFeedbackForm') private readonly formElement?: ElementRef<HTMLFormElement>;
  @ViewChild(AddonModAssignFeedbackPluginComponent)
  private readonly pluginComponent?: AddonModAssignFeedbackPluginComponent;
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly modal = inject<CoreModalRef<Record<string, any>>>(CoreModalRef);
  private readonly plugins = inject(AddonModAssignFeedbackDelegate);
  private readonly form = new CorePageForm({
    getElement: () => this.formElement,
    hasChanged: async () => !!this.pluginComponent?.isReady && (await this.hasDataChanged()),
  });

  async done(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    try {
      await this.pluginComponent?.whenReady();
    } catch (error) {
      void this.domUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);

      return;
    }
    const data = this.getInputData();
    this.form.saved(false);
    await this.form.leave(() => this.modal.dismiss(data));
  }

  private hasDataChanged(): Promise<boolean> {
    const { assign, submission, plugin, userId } = this;

    return this.plugins
      .hasPluginDataChanged(assign, submission, plugin!, this.getInputData(), userId!)
      .catch(() => true);
  }

  private getInputData(): Record<string, any> {
    return this.domUtils.getDataFromForm(this.formElement?.nativeElement);
  }
}
