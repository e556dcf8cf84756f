import type { Type } from '@angular/core';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** Asks what a rule that a plugin adds wants to know before a quiz is attempted. */
export class CoreSitePluginsQuizAccessRuleHandler extends CoreSitePluginsBaseHandler {
  /**
   * @param ruleName As in "quizaccess_password".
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

  // The values of the form are all that the rule adds.

  getFixedPreflightData(): void {}

  notifyPreflightCheckPassed(): void {}

  notifyPreflightCheckFailed(): void {}

  shouldShowTimeLeft(): boolean {
    return false;
  }
}
