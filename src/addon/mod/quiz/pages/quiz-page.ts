import { Directive, inject } from '@angular/core';
import { CoreTextContext, CoreTextPlace, getActivityPlace } from '@directives/text-context';
import { CoreNavParams } from '@providers/navigator';
import { AddonModQuizProvider } from '../providers/quiz';
import type { AddonModQuizQuizData } from '../site-functions';

/** Base of the pages about an attempt: what they are told, and where their texts belong. */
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
