import { Directive, Input } from '@angular/core';
import { AddonModAssignPluginComponentBase } from './plugin-component';

/** Base of what shows and edits one type of submission plugin. `addon-mod-assign-submission-plugin` gives it its inputs. */
@Directive()
export abstract class AddonModAssignSubmissionPluginComponentBase extends AddonModAssignPluginComponentBase {
  @Input() allowOffline = false;
}
