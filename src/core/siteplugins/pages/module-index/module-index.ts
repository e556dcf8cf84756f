import { Component, ViewChild, inject } from '@angular/core';
import { CoreCourseActivityPageComponent } from '@core/course/components/activity-page/activity-page';
import type { CoreCourseModuleData } from '@core/course/site-functions';
import { CoreNavParams } from '@providers/navigator';
import { CoreSitePluginsBasePage } from '../../classes/plugin-page';
import { CoreSitePluginsModuleIndexComponent } from '../../components/module-index/module-index';

/** An activity of a plugin. */
@Component({
  selector: 'page-core-site-plugins-module-index',
  template: `
    <core-course-activity-page [module]="module" [courseId]="courseId" [heading]="title" [view]="view">
      <core-site-plugins-module-index #view [module]="module" [courseId]="courseId" [pageTitle]="title" />
    </core-course-activity-page>
  `,
  imports: [CoreCourseActivityPageComponent, CoreSitePluginsModuleIndexComponent],
})
export class CoreSitePluginsModuleIndexPage extends CoreSitePluginsBasePage {
  private readonly params = inject(CoreNavParams);

  readonly title: string = this.params.get('title');
  readonly module: CoreCourseModuleData = this.params.get('module');
  readonly courseId: number = this.params.get('courseId');

  @ViewChild(CoreSitePluginsModuleIndexComponent) content?: CoreSitePluginsModuleIndexComponent;
}
