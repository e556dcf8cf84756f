import { Component, ViewChild } from '@angular/core';
import { CoreCourseActivityIndexPage } from '@core/course/classes/activity-index-page';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import { AddonModFolderIndexComponent } from '../../components/index/index';

/** A folder, or one of its sub-folders, which the folder has already read. */
@Component({
  selector: 'page-addon-mod-folder-index',
  template: `
    <core-course-activity-page
      [module]="module"
      [courseId]="courseId"
      [heading]="title"
      [view]="path ? undefined : view"
    >
      <addon-mod-folder-index
        #view
        [module]="module"
        [courseId]="courseId"
        [path]="path"
        [moduleId]="moduleId"
        (dataRetrieved)="updateData($event)"
      />
    </core-course-activity-page>
  `,
  imports: [AddonModFolderIndexComponent, CoreCourseActivityPageComponent],
})
export class AddonModFolderIndexPage extends CoreCourseActivityIndexPage {
  @ViewChild(AddonModFolderIndexComponent) override activityComponent?: AddonModFolderIndexComponent;

  readonly path: string = this.params.get('path') ?? '';
  readonly moduleId?: number = this.params.get('moduleId');
}
