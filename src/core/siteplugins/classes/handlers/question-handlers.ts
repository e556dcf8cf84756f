import type { Type } from '@angular/core';
import { CoreSitePluginsBaseHandler } from './base-handler';

// For missing methods of these handlers, the delegate's default handler is used.

/** Handles a question type of a plugin. */
export class CoreSitePluginsQuestionHandler extends CoreSitePluginsBaseHandler {
  /** @param type With its prefix, for example "qtype_essay". */
  constructor(
    name: string,
    readonly type: string,
  ) {
    super(name);
  }

  async getComponent(): Promise<Type<unknown>> {
    return (await import('../../components/question/question')).CoreSitePluginsQuestionComponent;
  }
}

/** Handles a question behaviour of a plugin, which is shown below a question. */
export class CoreSitePluginsQuestionBehaviourHandler extends CoreSitePluginsBaseHandler {
  /** @param hasTemplate Whether the plugin shows anything. */
  constructor(
    name: string,
    readonly type: string,
    readonly hasTemplate: boolean,
  ) {
    super(name);
  }

  async handleQuestion(): Promise<Type<unknown>[] | undefined> {
    if (!this.hasTemplate) {
      return undefined;
    }
    const { CoreSitePluginsQuestionBehaviourComponent } =
      await import('../../components/question-behaviour/question-behaviour');

    return [CoreSitePluginsQuestionBehaviourComponent];
  }
}
