import type { Type } from '@angular/core';
import { CoreSitePluginsBaseHandler } from './base-handler';

// What these handlers lack is answered by the default handler of their registry.

/** Shows the questions of a type that a plugin adds. */
export class CoreSitePluginsQuestionHandler extends CoreSitePluginsBaseHandler {
  /** @param type With its prefix, as in "qtype_essay". */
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

/** Shows what a behaviour that a plugin adds puts under a question. */
export class CoreSitePluginsQuestionBehaviourHandler extends CoreSitePluginsBaseHandler {
  /** @param hasTemplate Whether the plugin has anything to show. */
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
