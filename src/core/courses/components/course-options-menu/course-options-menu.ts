import { Component, inject } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { PAGE_PARTS } from '@components/page-parts';
import type { CoreCoursePrefetchCourseData } from '@core/course/providers/helper';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import { CoreCoursesProvider } from '../../providers/courses';
import type { CoreCoursesCourseData } from '../../site-functions';

export type CoreCoursesCourseOption = 'download' | 'hide' | 'show' | 'favourite' | 'unfavourite';

/** The menu of a course card. Closes with the name of the chosen action. */
@Component({
  selector: 'core-courses-course-options-menu',
  templateUrl: 'course-options-menu.html',
  imports: [IonSpinner, PAGE_PARTS],
})
export class CoreCoursesCourseOptionsMenuComponent {
  private readonly modal = inject<CoreModalRef<CoreCoursesCourseOption>>(CoreModalRef);
  private readonly params = inject(CoreNavParams);

  protected readonly course: Partial<CoreCoursesCourseData> = this.params.get('course') ?? {};
  protected readonly prefetch: Partial<CoreCoursePrefetchCourseData> = this.params.get('prefetch') ?? {};
  protected readonly downloadCourseEnabled = !inject(CoreCoursesProvider).isDownloadCourseDisabledInSite();

  action(name: CoreCoursesCourseOption): void {
    void this.modal.dismiss(name);
  }
}
