import { AddonModAssignFeedbackPluginComponent } from './feedback-plugin/feedback-plugin';
import { AddonModAssignIndexComponent } from './index/index';
import { AddonModAssignSubmissionPluginComponent } from './submission-plugin/submission-plugin';
import { AddonModAssignSubmissionComponent } from './submission/submission';

/** Components for assignments that the pages of site plugins can use. */
export const AddonModAssignComponentsModule = [
  AddonModAssignFeedbackPluginComponent,
  AddonModAssignIndexComponent,
  AddonModAssignSubmissionComponent,
  AddonModAssignSubmissionPluginComponent,
];
