import { Directive, Input } from '@angular/core';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';

/** Base of what shows and edits one type of submission plugin. `addon-mod-assign-submission-plugin` gives it its inputs. */
@Directive()
export abstract class AddonModAssignSubmissionPluginComponentBase {
  @Input() assign!: AddonModAssignAssignmentRecord;
  /** Its `userid` says whose it is, also for that of a team. */
  @Input() submission!: AddonModAssignSubmissionRecord;
  @Input() plugin!: AddonModAssignPluginData;
  /** The settings of the plugin in this assignment. */
  @Input() configs: Record<string, string> = {};
  @Input() edit = false;
  @Input() allowOffline = false;

  /** Has what it stores of the site's answers asked anew. */
  async invalidate(): Promise<void> {}
}
