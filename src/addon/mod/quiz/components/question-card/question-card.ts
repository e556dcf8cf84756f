import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreQuestionComponent } from '@core/question/components/question/question';
import type { CoreQuestionBehaviourButton } from '@core/question/types';
import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizAttemptRecord } from '../../site-functions';
import type { AddonModQuizShownQuestion } from '../../providers/page-questions';

/** A question of an attempt, with its number, its state and its mark. */
@Component({
  selector: 'addon-mod-quiz-question-card',
  templateUrl: './question-card.html',
  styleUrl: './question-card.scss',
  imports: [CoreQuestionComponent, IonCard, PAGE_PARTS],
})
export class AddonModQuizQuestionCardComponent {
  @Input({ required: true }) question!: AddonModQuizShownQuestion;
  @Input({ required: true }) attempt!: AddonModQuizAttemptRecord;
  @Input({ required: true }) moduleId!: number;
  @Input() courseId?: number;
  /** Whether it is answered on the device. */
  @Input() offline = false;
  @Output() readonly buttonClicked = new EventEmitter<CoreQuestionBehaviourButton>();
  @Output() readonly onAbort = new EventEmitter<void>();

  protected readonly component = AddonModQuizProvider.COMPONENT;
}
