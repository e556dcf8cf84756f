import { Component, ViewChild } from '@angular/core';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import { AddonModResourceIndexComponent } from '../../components/index/index';

/** Shows a file. */
@Component({
  selector: 'page-addon-mod-resource-index',
  template: `
    <core-course-activity-page [module]="module" [courseId]="courseId" [heading]="title" [view]="view">
      <addon-mod-resource-index
        #view
        [module]="module"
        [courseId]="courseId"
        (dataRetrieved)="updateData($event)"
      />
    </core-course-activity-page>
  `,
  imports: [AddonModResourceIndexComponent, CoreCourseActivityPageComponent],
})
export class AddonModResourceIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModResourceIndexComponent) override activityComponent?: AddonModResourceIndexComponent;
}
