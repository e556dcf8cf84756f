import { Component, EventEmitter, Input, Output, booleanAttribute } from '@angular/core';
import { Sight } from '@classes/sight';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreLongPressDirective } from '@directives/long-press';
import { CoreFormatDatePipe } from '@pipes/format-date';
import type { AddonMessagesMessageBlock } from '../../pages/discussion/message-blocks';
import type {
  AddonMessagesMessageEntry,
  AddonMessagesMessageList,
} from '../../pages/discussion/message-list';

/** Some messages of a conversation. There may be thousands: those out of sight cost nothing. */
@Component({
  selector: 'addon-messages-message-block',
  templateUrl: './message-block.html',
  styleUrls: ['../../../../components/message-bubbles/message-bubbles.scss', './message-block.scss'],
  imports: [CoreFormatDatePipe, CoreLongPressDirective, CoreUserAvatarComponent, PAGE_PARTS],
})
export class AddonMessagesMessageBlockComponent {
  /** It changes in place. */
  @Input({ required: true }) block!: AddonMessagesMessageBlock;
  @Input({ required: true }) list!: AddonMessagesMessageList;
  @Input({ transform: booleanAttribute }) showDelete = false;
  @Output() readonly onCopy = new EventEmitter<AddonMessagesMessageEntry>();
  /** The text of a message is on the screen. */
  @Output() readonly onRender = new EventEmitter<AddonMessagesMessageEntry>();
  @Output() readonly onDelete = new EventEmitter<AddonMessagesMessageEntry>();

  /** What changes out of sight, such as the delete mode, waits until it is seen. */
  protected readonly sight = new Sight();
}
