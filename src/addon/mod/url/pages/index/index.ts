import { Component, ViewChild } from '@angular/core';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import { AddonModUrlIndexComponent } from '../../components/index/index';

/** A link. */
@Component({
  selector: 'page-addon-mod-url-index',
  template: `
    <core-course-activity-page [module]="module" [courseId]="courseId" [heading]="title" [view]="view">
      <addon-mod-url-index
        #view
        [module]="module"
        [courseId]="courseId"
        (dataRetrieved)="updateData($event)"
      />
    </core-course-activity-page>
  `,
  imports: [AddonModUrlIndexComponent, CoreCourseActivityPageComponent],
})
export class AddonModUrlIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModUrlIndexComponent) override activityComponent?: AddonModUrlIndexComponent;
}
