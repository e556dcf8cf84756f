import { Directive, Input, inject } from '@angular/core';
import { CoreNavigator } from '@providers/navigator';
import { AddonModAssignPluginComponentBase } from './plugin-component';

/** Base of what shows and edits one type of feedback plugin. `addon-mod-assign-feedback-plugin` gives it its inputs. */
@Directive()
export abstract class AddonModAssignFeedbackPluginComponentBase extends AddonModAssignPluginComponentBase {
  /** Whose submission is graded. */
  @Input() userId!: number;
  /** Whether the user may change the feedback. */
  @Input() canEdit = false;

  private readonly navigator = inject(CoreNavigator);

  /** Gives the fields of the form, by their names. Fails without a message when the user gives up. */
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
    const { data } = await modal.dismissed;
    if (!data) {
      throw undefined;
    }

    return data;
  }
}
