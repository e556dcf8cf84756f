import { Component, Input, OnInit } from '@angular/core';
import { canEditFeedback } from '../../classes/handlers/assign-handlers';
import { COMPILE_INIT_PARTS, CoreSitePluginsCompileInitComponent } from '../compile-init-component';

/** Feedback of a plugin in an assignment. */
@Component({
  selector: 'core-site-plugins-assign-feedback',
  templateUrl: '../compile-init.html',
  imports: [COMPILE_INIT_PARTS],
})
export class CoreSitePluginsAssignFeedbackComponent
  extends CoreSitePluginsCompileInitComponent
  implements OnInit
{
  @Input() assign?: unknown;
  @Input() submission?: unknown;
  @Input() plugin?: { type: string };
  /** The student. */
  @Input() userId?: number;
  /** The plugin's settings for this assignment. */
  @Input() configs?: Record<string, string>;
  @Input() canEdit?: boolean;
  @Input() edit?: boolean;

  ngOnInit(): void {
    const { assign, submission, plugin, userId, configs } = this;
    if (plugin) {
      this.getHandlerData(this.registries.get('AddonModAssignFeedbackDelegate')?.getHandlerName(plugin.type));
    }
    this.isReadOnly = !!(this.canEdit || this.edit) && !canEditFeedback(this.initResult);
    const edit = this.edit && !this.isReadOnly;
    const canEdit = this.canEdit && !this.isReadOnly;
    Object.assign(this.jsData, { assign, submission, plugin, userId, configs, edit, canEdit });
  }

  async invalidate(): Promise<void> {}
}
