import { Component, NgZone, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

export interface CoreRecaptchaResult {
  /** Whether the answer has expired. */
  expired: boolean;
  /** Empty if there is no valid answer. */
  value: string;
}

/** The functions that the site's page calls in its own window. */
interface QuestionWindow {
  recaptchacallback: (answer: string) => void;
  recaptchaexpiredcallback: () => void;
}

/** Shows the security question, which is a page of the site. */
@Component({
  selector: 'core-recaptcha-modal',
  templateUrl: './recaptcha-modal.html',
  imports: [CoreModalHeaderComponent, CoreIframeComponent, IonContent, TranslatePipe],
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
      // A page from another origin can't be accessed; the modal can still be closed.
    }
  }

  protected readonly closeModal = (): void => {
    void this.overlay.dismiss({ expired: this.expired, value: this.value });
  };
}
