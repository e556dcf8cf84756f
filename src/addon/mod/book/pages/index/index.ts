import { Component, ViewChild } from '@angular/core';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import { AddonModBookIndexComponent } from '../../components/index/index';

/** Shows a book. */
@Component({
  selector: 'page-addon-mod-book-index',
  template: `
    <core-course-activity-page [module]="module" [courseId]="courseId" [heading]="title" [view]="view">
      <addon-mod-book-index
        #view
        [module]="module"
        [courseId]="courseId"
        [initialChapterId]="chapterId"
        (dataRetrieved)="updateData($event)"
      />
    </core-course-activity-page>
  `,
  imports: [AddonModBookIndexComponent, CoreCourseActivityPageComponent],
})
export class AddonModBookIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModBookIndexComponent) override activityComponent?: AddonModBookIndexComponent;

  readonly chapterId?: string = this.params.get('chapterId');
}
