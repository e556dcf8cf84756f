import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

/** One picture on a screen of its own. A tap shows it in its own size, another one fits it to the screen again. */
@Component({
  selector: 'page-core-viewer-image',
  templateUrl: 'image.html',
  styleUrl: 'image.scss',
  imports: [
    CoreIconComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
})
export class CoreViewerImagePage {
  private readonly params = inject(CoreNavParams);
  private readonly modal = inject(CoreModalRef, { optional: true });

  readonly title: string = this.params.get('title');
  /** The address of the picture. */
  readonly image: string = this.params.get('image');
  isZoomed = false;

  closeModal(): void {
    void this.modal?.dismiss();
  }
}
