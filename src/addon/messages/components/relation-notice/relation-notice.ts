import { Component, EventEmitter, Input, Output, booleanAttribute } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import type { AddonMessagesFooterType } from '../../pages/discussion/relation';

/** The action that is offered. */
export type AddonMessagesWayOut =
  'unblockUser' | 'createContactRequest' | 'confirmContactRequest' | 'declineContactRequest';

/** Explains why a user can't be written to, or the state of a contact request, and offers an action. */
@Component({
  selector: 'addon-messages-relation-notice',
  templateUrl: './relation-notice.html',
  styleUrl: './relation-notice.scss',
  imports: [IonButton, TranslatePipe],
})
export class AddonMessagesRelationNoticeComponent {
  @Input({ required: true }) type!: Exclude<AddonMessagesFooterType, 'message'>;
  /** The name of the other user. */
  @Input() fullname = '';
  /** Whether the action is running. */
  @Input({ transform: booleanAttribute }) isBusy = false;
  @Output() readonly choose = new EventEmitter<AddonMessagesWayOut>();
}
