import { Directive, inject } from '@angular/core';
import { CoreTextContext, CoreTextPlace, getActivityPlace } from '@directives/text-context';
import { CoreNavParams } from '@providers/navigator';
import { AddonModQuizProvider } from '../providers/quiz';
import type { AddonModQuizQuizData } from '../site-functions';

/** Base class of the pages for an attempt: their parameters, and the context of their texts. */
@Directive()
export abstract class AddonModQuizPage implements CoreTextContext {
  protected readonly params = inject(CoreNavParams);
  readonly courseId: number = this.params.get('courseId');
  readonly quizId: number = this.params.get('quizId');
  abstract quiz?: AddonModQuizQuizData;

  get textContext(): CoreTextPlace {
    return getActivityPlace(AddonModQuizProvider.COMPONENT, this.quiz?.coursemodule, this.courseId);
  }
}
