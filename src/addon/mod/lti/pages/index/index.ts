import { Component, ViewChild } from '@angular/core';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import { AddonModLtiIndexComponent } from '../../components/index/index';

/** An external tool. */
@Component({
  selector: 'page-addon-mod-lti-index',
  template: `
    <core-course-activity-page [module]="module" [courseId]="courseId" [heading]="title" [view]="view">
      <addon-mod-lti-index
        #view
        [module]="module"
        [courseId]="courseId"
        (dataRetrieved)="updateData($event)"
      />
    </core-course-activity-page>
  `,
  imports: [AddonModLtiIndexComponent, CoreCourseActivityPageComponent],
})
export class AddonModLtiIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModLtiIndexComponent) override activityComponent?: AddonModLtiIndexComponent;
}
