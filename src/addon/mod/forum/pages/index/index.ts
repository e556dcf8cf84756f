import { Component, ViewChild } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { AddonModForumIndexComponent } from '../../components/index/index';

/** A forum. */
@Component({
  selector: 'page-addon-mod-forum-index',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title>
          <core-format-text
            contextLevel="module"
            [text]="title"
            [contextInstanceId]="module.id"
            [courseId]="courseId"
          />
        </ion-title>
        <ion-buttons slot="end" />
      </ion-toolbar>
    </ion-header>
    <addon-mod-forum-index [module]="module" [courseId]="courseId" (dataRetrieved)="updateData($event)" />
  `,
  imports: [AddonModForumIndexComponent, PAGE_PARTS],
})
export class AddonModForumIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModForumIndexComponent) override activityComponent?: AddonModForumIndexComponent;
}
