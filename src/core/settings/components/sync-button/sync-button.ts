import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreNoTagsPipe } from '@pipes/no-tags';

/** Starts the synchronisation of a site, and shows whether it is running. */
@Component({
  selector: 'core-settings-sync-button',
  templateUrl: 'sync-button.html',
  imports: [CoreIconComponent, CoreNoTagsPipe, IonButton, IonSpinner, TranslatePipe],
})
export class CoreSettingsSyncButtonComponent {
  @Input({ required: true }) siteName = '';
  @Input({ required: true }) isSynchronizing = false;
  @Output() readonly synchronize = new EventEmitter<void>();
}
