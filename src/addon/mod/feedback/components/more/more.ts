import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAboutPipe } from '@pipes/about';

/** Asks for more of a list. It isn't always the last thing on its page, which could ask for it by itself. */
@Component({
  selector: 'addon-mod-feedback-more',
  template: `
    <div class="ion-padding ion-text-center">
      @if (isLoading) {
        <ion-spinner [attr.aria-label]="'core.loading' | translate" />
      } @else {
        <ion-button
          expand="block"
          color="light"
          [attr.aria-label]="'core.loadmore' | translate | coreAbout: about"
          (click)="wanted.emit()"
        >
          {{ 'core.loadmore' | translate }}
        </ion-button>
      }
    </div>
  `,
  imports: [CoreAboutPipe, IonButton, IonSpinner, TranslatePipe],
})
export class AddonModFeedbackMoreComponent {
  /** The title of the list. */
  @Input({ required: true }) about!: string;
  @Input({ required: true }) isLoading!: boolean;
  @Output() readonly wanted = new EventEmitter<void>();
}
