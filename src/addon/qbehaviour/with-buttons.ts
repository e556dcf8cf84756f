import type { Injector, Type } from '@angular/core';
import type { CoreQuestionBehaviourHandler } from '@core/question/providers/behaviour-delegate';
import type { CoreQuestionHelperProvider } from '@core/question/providers/helper';
import { SUBMIT } from '@core/question/providers/helper/controls';
import type { CoreQuestionData } from '@core/question/types';

/** The behaviours with a button to check each answer, with the names of their handlers. The site does the rest. */
export const BEHAVIOURS_WITH_BUTTONS: Readonly<Record<string, string>> = {
  adaptive: 'AddonQbehaviourAdaptive',
  adaptivenopenalty: 'AddonQbehaviourAdaptiveNoPenalty',
  immediatecbm: 'AddonQbehaviourImmediateCBM',
  immediatefeedback: 'AddonQbehaviourImmediateFeedback',
  interactive: 'AddonQbehaviourInteractive',
  interactivecountback: 'AddonQbehaviourInteractiveCountback',
};

export class AddonQbehaviourWithButtonsHandler implements CoreQuestionBehaviourHandler {
  readonly name: string;

  constructor(
    readonly type: string,
    private readonly helper: CoreQuestionHelperProvider,
  ) {
    this.name = BEHAVIOURS_WITH_BUTTONS[type];
  }

  isEnabled(): boolean {
    return true;
  }

  async handleQuestion(
    _injector: Injector,
    question: CoreQuestionData,
  ): Promise<Type<unknown>[] | undefined> {
    this.helper.extractQbehaviourButtons(question);
    // The button for another try is below the feedback.
    this.helper.searchBehaviourButton(question, 'html', `.outcome ${SUBMIT}`);

    return this.helper.extractQbehaviourCBM(question)
      ? [(await import('./certainty')).AddonQbehaviourDeferredCBMComponent]
      : undefined;
  }
}
