import type { Type } from '@angular/core';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** Handles a plugin's access rule for quizzes, which may ask for data before an attempt. */
export class CoreSitePluginsQuizAccessRuleHandler extends CoreSitePluginsBaseHandler {
  /**
   * @param ruleName For example "quizaccess_password".
   * @param hasTemplate Whether the plugin has a form.
   */
  constructor(
    name: string,
    readonly ruleName: string,
    readonly hasTemplate: boolean,
  ) {
    super(name);
  }

  isPreflightCheckRequired(): boolean {
    return this.hasTemplate;
  }

  async getPreflightComponent(): Promise<Type<unknown> | undefined> {
    return this.hasTemplate
      ? (await import('../../components/quiz-access-rule/quiz-access-rule'))
          .CoreSitePluginsQuizAccessRuleComponent
      : undefined;
  }

  // The rule only adds the values of its form.

  getFixedPreflightData(): void {}

  notifyPreflightCheckPassed(): void {}

  notifyPreflightCheckFailed(): void {}

  shouldShowTimeLeft(): boolean {
    return false;
  }
}
