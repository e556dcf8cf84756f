import { Component, Input, OnChanges, booleanAttribute } from '@angular/core';
import { Sight } from '@classes/sight';
import { CoreFactComponent } from '@components/fact/fact';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import type { CoreUserParticipant } from '../../site-functions';

/** A user in the list of participants. There may be thousands: those outside the screen aren't rendered. */
@Component({
  selector: 'core-user-participant',
  template: `
    <ion-item button [class.core-split-item-selected]="isSelected" [title]="participant.fullname">
      <ion-avatar
        core-user-avatar
        slot="start"
        linkProfile="false"
        checkOnline="true"
        [user]="participant"
        [courseId]="courseId"
      />
      <ion-label>
        @if (searchQuery) {
          <h2>
            <core-format-text [text]="participant.fullname" [highlight]="searchQuery" [filter]="false" />
          </h2>
        } @else {
          <h2>{{ participant.fullname }}</h2>
          @if (participant.lastcourseaccess ?? participant.lastaccess; as lastAccess) {
            <p>
              <core-fact strong label="core.lastaccess">{{ lastAccess | coreTimeAgo }}</core-fact>
            </p>
          }
        }
      </ion-label>
    </ion-item>
  `,
  styles: ':host { display: block; content-visibility: auto; contain-intrinsic-height: auto 4rem; }',
  imports: [CoreFactComponent, CoreTimeAgoPipe, CoreUserAvatarComponent, PAGE_PARTS],
})
export class CoreUserParticipantComponent implements OnChanges {
  @Input({ required: true }) participant!: CoreUserParticipant;
  @Input({ required: true }) courseId!: number;
  @Input({ transform: booleanAttribute }) isSelected = false;
  /** The searched text. */
  @Input() searchQuery = '';

  private readonly sight = new Sight();

  ngOnChanges(): void {
    this.sight.update();
  }
}
