import { Directive, inject } from '@angular/core';
import { CoreNavParams } from '@providers/navigator';
import type { CoreCourseModuleMainComponent } from '../providers/module-delegate';
import type { CoreCourseModuleData } from '../site-functions';

/** Base of the pages that show one activity. A page names its view with `@ViewChild`. */
@Directive()
export abstract class CoreCourseActivityIndexPage {
  protected readonly params = inject(CoreNavParams);

  readonly module: CoreCourseModuleData = this.params.get('module');
  readonly courseId: number = this.params.get('courseId');
  title = this.module?.name ?? '';

  /** The view that the page shows. */
  abstract activityComponent?: CoreCourseModuleMainComponent;

  /** Takes the name over that the activity itself has. */
  updateData(activity: { name?: string }): void {
    this.title = activity.name || this.title;
  }

  ionViewDidEnter(): void {
    this.activityComponent?.ionViewDidEnter();
  }

  ionViewDidLeave(): void {
    this.activityComponent?.ionViewDidLeave();
  }
}
