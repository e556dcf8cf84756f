import { Component, Input, OnInit } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { COMPILE_INIT_PARTS, CoreSitePluginsCompileInitComponent } from '../compile-init-component';

/** The form of a plugin's access rule, shown before a quiz attempt. */
@Component({
  selector: 'core-site-plugins-quiz-access-rule',
  templateUrl: '../compile-init.html',
  imports: [COMPILE_INIT_PARTS],
})
export class CoreSitePluginsQuizAccessRuleComponent
  extends CoreSitePluginsCompileInitComponent
  implements OnInit
{
  @Input() rule?: string;
  @Input() quiz?: unknown;
  @Input() attempt?: unknown;
  /** Whether the quiz is being downloaded. */
  @Input() prefetch?: boolean;
  @Input() siteId?: string;
  @Input() form?: FormGroup;

  ngOnInit(): void {
    const { rule, quiz, attempt, prefetch, siteId, form } = this;
    if (rule) {
      this.getHandlerData(this.registries.get('AddonModQuizAccessRuleDelegate')?.getHandlerName(rule));
    }
    Object.assign(this.jsData, { rule, quiz, attempt, prefetch, siteId, form });
  }
}
