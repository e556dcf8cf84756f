import { AddonModAssignFeedbackPluginComponent } from './feedback-plugin/feedback-plugin';
import { AddonModAssignIndexComponent } from './index/index';
import { AddonModAssignSubmissionPluginComponent } from './submission-plugin/submission-plugin';
import { AddonModAssignSubmissionComponent } from './submission/submission';

/** What the pages of site plugins can use of assignments. */
export const AddonModAssignComponentsModule = [
  AddonModAssignFeedbackPluginComponent,
  AddonModAssignIndexComponent,
  AddonModAssignSubmissionComponent,
  AddonModAssignSubmissionPluginComponent,
];
