import { Component, ViewChild } from '@angular/core';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import { AddonModPageIndexComponent } from '../../components/index/index';

/** Shows a page. */
@Component({
  selector: 'page-addon-mod-page-index',
  template: `
    <core-course-activity-page [module]="module" [courseId]="courseId" [heading]="title" [view]="view">
      <addon-mod-page-index
        #view
        [module]="module"
        [courseId]="courseId"
        (dataRetrieved)="updateData($event)"
      />
    </core-course-activity-page>
  `,
  imports: [AddonModPageIndexComponent, CoreCourseActivityPageComponent],
})
export class AddonModPageIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModPageIndexComponent) override activityComponent?: AddonModPageIndexComponent;
}
