import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { CoreUserParticipantsComponent } from '../../components/participants/participants';

/** The participants of a course on a separate page. */
@Component({
  selector: 'page-core-user-participants',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title>{{ 'core.user.participants' | translate }}</ion-title>
        <ion-buttons slot="end" />
      </ion-toolbar>
    </ion-header>
    <core-user-participants [courseId]="courseId" />
  `,
  imports: [CoreUserParticipantsComponent, PAGE_PARTS],
})
export class CoreUserParticipantsPage {
  protected readonly courseId: number = inject(CoreNavParams).get('courseId');
}
