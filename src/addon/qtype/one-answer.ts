import type { Type } from '@angular/core';
import type { CoreQuestionHandler } from '@core/question/providers/delegate';
import type { CoreQuestionAnswers, CoreQuestionData, CoreQuestionVerdict } from '@core/question/types';
import { sameAtKeyMissingIsBlank } from '@providers/utils/utils/compare';

/** The base for questions with a single field. Any value of it is a complete answer. */
export abstract class AddonQtypeOneAnswerHandler implements CoreQuestionHandler {
  abstract readonly name: string;
  abstract readonly type: string;

  isEnabled(): boolean {
    return true;
  }

  abstract getComponent(): Promise<Type<unknown>>;

  isCompleteResponse(_question: CoreQuestionData, { answer }: CoreQuestionAnswers): CoreQuestionVerdict {
    return answer ? 1 : 0;
  }

  isGradableResponse(question: CoreQuestionData, answers: CoreQuestionAnswers): CoreQuestionVerdict {
    return this.isCompleteResponse(question, answers);
  }

  isSameResponse(
    _question: CoreQuestionData,
    prevAnswers: CoreQuestionAnswers,
    newAnswers: CoreQuestionAnswers,
  ): boolean {
    return sameAtKeyMissingIsBlank(prevAnswers, newAnswers, 'answer');
  }
}
