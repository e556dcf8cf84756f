import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';

/** Stands where there is nothing to show because it couldn't be loaded, which says nothing of what there is. */
@Component({
  selector: 'core-load-failure',
  template: `
    <core-empty-box icon="cloud-offline" [message]="message || ('core.errorloadingcontent' | translate)">
      <ion-button fill="outline" (click)="retry.emit()">{{ 'core.tryagain' | translate }}</ion-button>
    </core-empty-box>
  `,
  imports: [CoreEmptyBoxComponent, IonButton, TranslatePipe],
})
export class CoreLoadFailureComponent {
  /** Already translated. */
  @Input() message?: string;
  /** The user wants another try. */
  @Output() readonly retry = new EventEmitter<void>();
}
