import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalRef } from '@providers/navigator';

/** A popover with the message that answers couldn't be saved automatically. */
@Component({
  selector: 'addon-mod-quiz-connection-error',
  template: `
    <div class="ion-padding">
      <p role="alert">{{ 'addon.mod_quiz.connectionerror' | translate }}</p>
      <ion-button expand="block" fill="clear" (click)="modal.dismiss()">{{
        'core.ok' | translate
      }}</ion-button>
    </div>
  `,
  imports: [IonButton, TranslatePipe],
})
export class AddonModQuizConnectionErrorComponent {
  protected readonly modal = inject(CoreModalRef);
}
