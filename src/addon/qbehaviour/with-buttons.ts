import type { Injector, Type } from '@angular/core';
import type { CoreQuestionBehaviourHandler } from '@core/question/providers/behaviour-delegate';
import type { CoreQuestionHelperProvider } from '@core/question/providers/helper';
import type { CoreQuestionData } from '@core/question/types';

/** The behaviours that let students have each answer checked at once, by their types. The site does all the rest. */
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
    // The button for another try stands under the feedback.
    this.helper.searchBehaviourButton(question, 'html', '.outcome input[type="submit"]');

    return this.helper.extractQbehaviourCBM(question)
      ? [(await import('./certainty')).AddonQbehaviourDeferredCBMComponent]
      : undefined;
  }
}
