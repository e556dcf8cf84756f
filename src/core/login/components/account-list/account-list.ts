import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { CoreFormatTextDirective } from '@directives/format-text';
import type { CoreSiteListEntry } from '@providers/sites';
import { CoreLoginAccountAvatarComponent } from '../account-avatar/account-avatar';

/** Lets the user choose one of the stored accounts. */
@Component({
  selector: 'core-login-account-list',
  templateUrl: 'account-list.html',
  styleUrl: 'account-list.scss',
  imports: [
    CoreFormatTextDirective,
    CoreLoginAccountAvatarComponent,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
  ],
})
export class CoreLoginAccountListComponent {
  @Input({ required: true }) sites!: CoreSiteListEntry[];
  @Input({ required: true }) question!: string;
  /** The address or the file name for which an account is chosen. */
  @Input() subject = '';
  /** Emits the id of the chosen site. */
  @Output() readonly chosen = new EventEmitter<string>();
}
