import { Directive, Input } from '@angular/core';
import { AddonModAssignPluginComponentBase } from './plugin-component';

/**
 * Base class of the components that show and edit one type of submission plugin. `addon-mod-assign-submission-plugin`
 * sets their inputs.
 */
@Directive()
export abstract class AddonModAssignSubmissionPluginComponentBase extends AddonModAssignPluginComponentBase {
  @Input() allowOffline = false;
}
