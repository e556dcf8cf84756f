import { Component, EventEmitter, Input, Output, booleanAttribute } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import type { AddonMessagesFooterType } from '../../pages/discussion/relation';

/** What its reader can do about it. */
export type AddonMessagesWayOut =
  'unblockUser' | 'createContactRequest' | 'confirmContactRequest' | 'declineContactRequest';

/** Says why somebody can't be written to, or what is between the two, and offers the way out. */
@Component({
  selector: 'addon-messages-relation-notice',
  templateUrl: './relation-notice.html',
  styleUrl: './relation-notice.scss',
  imports: [IonButton, TranslatePipe],
})
export class AddonMessagesRelationNoticeComponent {
  @Input({ required: true }) type!: Exclude<AddonMessagesFooterType, 'message'>;
  /** Of the other one. */
  @Input() fullname = '';
  /** Whether something is being done about it. */
  @Input({ transform: booleanAttribute }) isBusy = false;
  @Output() readonly choose = new EventEmitter<AddonMessagesWayOut>();
}
