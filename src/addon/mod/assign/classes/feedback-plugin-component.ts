import { Directive, Input, inject } from '@angular/core';
import { CoreNavigator } from '@providers/navigator';
import { AddonModAssignFeedbackDelegate } from '../providers/feedback-delegate';
import { AddonModAssignPluginComponentBase } from './plugin-component';

/**
 * Base class of the components that show and edit one type of feedback plugin. `addon-mod-assign-feedback-plugin` sets
 * their inputs.
 */
@Directive()
export abstract class AddonModAssignFeedbackPluginComponentBase extends AddonModAssignPluginComponentBase {
  /** The id of the user whose submission is graded. */
  @Input() userId!: number;
  /** Whether the user may change the feedback. */
  @Input() canEdit = false;

  private readonly feedbackPlugins = inject(AddonModAssignFeedbackDelegate);
  private readonly navigator = inject(CoreNavigator);

  /** Returns the values of the form, by field name. Rejects without a message if the user cancels. */
  async editFeedback(): Promise<Record<string, any>> {
    if (!this.canEdit) {
      throw undefined;
    }
    const { assign, submission, plugin, userId } = this;
    const params = { assign, submission, plugin, userId };
    const modal = await this.navigator.openModal<Record<string, any>>(
      'AddonModAssignEditFeedbackModalPage',
      params,
    );
    this.feedbackPlugins.isEditing = true;
    const { data } = await modal.dismissed;
    this.feedbackPlugins.isEditing = false;
    if (!data) {
      throw undefined;
    }

    return data;
  }
}
