import { Component, Input, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreTitleDirective } from '@directives/title';
import { CoreModalRef } from '@providers/navigator';

/** The header of a modal: a title and a close button. Its content is used as further buttons. */
@Component({
  selector: 'core-modal-header',
  templateUrl: './modal-header.html',
  styles: ':host { display: contents; }',
  imports: [
    CoreIconComponent,
    CoreTitleDirective,
    IonButton,
    IonButtons,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
})
export class CoreModalHeaderComponent {
  @Input() heading?: string;
  /** Replaces the button's default action, which closes the modal without a result. */
  @Input() close?: () => unknown;

  private readonly modal = inject(CoreModalRef, { optional: true });

  protected closeClicked(): void {
    void (this.close ? this.close() : this.modal?.dismiss());
  }
}
