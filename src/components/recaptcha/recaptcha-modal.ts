import { Component, NgZone, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

export interface CoreRecaptchaResult {
  /** Whether the answer was given too long ago. */
  expired: boolean;
  /** Empty without a valid answer. */
  value: string;
}

/** What the site's page calls in its own window. */
interface QuestionWindow {
  recaptchacallback: (answer: string) => void;
  recaptchaexpiredcallback: () => void;
}

/** Shows the security question, on a page of the site. */
@Component({
  selector: 'core-recaptcha-modal',
  templateUrl: './recaptcha-modal.html',
  imports: [
    CoreIconComponent,
    CoreIframeComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
})
export class CoreRecaptchaModalComponent {
  protected readonly src: string = inject(CoreNavParams).get('src');

  private readonly overlay = inject<CoreModalRef<CoreRecaptchaResult>>(CoreModalRef);
  private readonly zone = inject(NgZone);
  private expired = false;
  private value = '';

  protected loaded(frame: HTMLIFrameElement): void {
    try {
      Object.assign(frame.contentWindow!, {
        recaptchacallback: answer =>
          this.zone.run(() => {
            this.expired = false;
            this.value = answer;
            this.closeModal();
          }),
        recaptchaexpiredcallback: () => {
          this.expired = true;
          this.value = '';
        },
      } satisfies QuestionWindow);
    } catch {
      // A page of another origin can't be answered from here; the modal can still be closed.
    }
  }

  protected closeModal(): void {
    void this.overlay.dismiss({ expired: this.expired, value: this.value });
  }
}
