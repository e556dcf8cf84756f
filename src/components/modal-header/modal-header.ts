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

/** The header of a page in a modal: a title and a button that closes it. Further buttons stand inside. */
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
  /** What the button does. Otherwise it closes the modal with nothing. */
  @Input() close?: () => unknown;

  private readonly modal = inject(CoreModalRef, { optional: true });

  protected closeClicked(): void {
    void (this.close ? this.close() : this.modal?.dismiss());
  }
}
