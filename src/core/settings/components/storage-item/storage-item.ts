import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreBytesToSizePipe } from '@pipes/bytes-to-size';
import { CoreSiteSpaceUsage } from '../../providers/helper';

/** The storage that a site uses, below its content as a heading, with a button that deletes the data. */
@Component({
  selector: 'core-settings-storage-item',
  templateUrl: 'storage-item.html',
  imports: [CoreBytesToSizePipe, CoreIconComponent, IonButton, IonItem, IonLabel, TranslatePipe],
})
export class CoreSettingsStorageItemComponent {
  @Input({ required: true }) usage!: CoreSiteSpaceUsage;
  @Output() readonly delete = new EventEmitter<void>();
}
