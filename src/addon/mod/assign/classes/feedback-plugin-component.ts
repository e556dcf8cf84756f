import { Directive, Input, inject } from '@angular/core';
import { CoreNavigator } from '@providers/navigator';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';

/** Base of what shows and edits one type of feedback plugin. `addon-mod-assign-feedback-plugin` gives it its inputs. */
@Directive()
export abstract class AddonModAssignFeedbackPluginComponentBase {
  @Input() assign!: AddonModAssignAssignmentRecord;
  @Input() submission!: AddonModAssignSubmissionRecord;
  @Input() plugin!: AddonModAssignPluginData;
  /** Whose submission is graded. */
  @Input() userId!: number;
  /** The settings of the plugin in this assignment. */
  @Input() configs: Record<string, string> = {};
  /** Whether the user may change the feedback. */
  @Input() canEdit = false;
  /** Whether it stands in the form for that. */
  @Input() edit = false;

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

  /** Has what it stores of the site's answers asked anew. */
  async invalidate(): Promise<void> {}
}
