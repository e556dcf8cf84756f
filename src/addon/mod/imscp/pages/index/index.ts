import { Component, ViewChild } from '@angular/core';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import { AddonModImscpIndexComponent } from '../../components/index/index';

/** Shows a content package. */
@Component({
  selector: 'page-addon-mod-imscp-index',
  template: `
    <core-course-activity-page [module]="module" [courseId]="courseId" [heading]="title" [view]="view">
      <addon-mod-imscp-index
        #view
        [module]="module"
        [courseId]="courseId"
        (dataRetrieved)="updateData($event)"
      />
    </core-course-activity-page>
  `,
  imports: [AddonModImscpIndexComponent, CoreCourseActivityPageComponent],
})
export class AddonModImscpIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModImscpIndexComponent) override activityComponent?: AddonModImscpIndexComponent;
}
