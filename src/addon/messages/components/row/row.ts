import { Component, Input, booleanAttribute } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUserAvatarComponent, CoreUserAvatarRecord } from '@components/user-avatar/user-avatar';
import { CoreDateDayOrTimePipe } from '@pipes/date-day-or-time';
import { AddonMessagesGroupPictureComponent } from '../group-picture/group-picture';

/** Somebody, or a group, in one of the lists of messaging, with the last thing that was written. */
@Component({
  selector: 'addon-messages-row',
  templateUrl: './row.html',
  styleUrl: './row.scss',
  imports: [AddonMessagesGroupPictureComponent, CoreDateDayOrTimePipe, CoreUserAvatarComponent, PAGE_PARTS],
})
export class AddonMessagesRowComponent {
  /** HTML. */
  @Input({ required: true }) name = '';
  /** Whose picture it has. A group has its own. */
  @Input() user?: CoreUserAvatarRecord;
  @Input() picture?: string | null;
  @Input({ transform: booleanAttribute }) showOnline = false;
  @Input({ transform: booleanAttribute }) isSelected = false;
  @Input({ transform: booleanAttribute }) isBlocked = false;
  @Input({ transform: booleanAttribute }) isMuted = false;
  /** HTML. */
  @Input() subname?: string | null;
  @Input() unreadCount?: number | null;
  /** Whether there is something unread, if the number isn't known. */
  @Input({ transform: booleanAttribute }) isUnread = false;

  /** HTML. */
  @Input() message?: string | null;
  /** Unix time in seconds. */
  @Input() date?: number | null;
  /** Whether it waits on the device. */
  @Input({ transform: booleanAttribute }) isPending = false;
  @Input({ transform: booleanAttribute }) isFromCurrentUser = false;
  /** Who wrote it, in a group. */
  @Input() writer?: string;

  /** What was searched for. */
  @Input() highlightName?: string;
  @Input() highlightMessage?: string;
}
