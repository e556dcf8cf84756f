import { InjectionToken } from '@angular/core';
import type { CoreCourseModuleMainComponent } from './module-delegate';

/** What activities use of the course page that they stand on. */
export interface CoreCoursePage {
  /** That of the activity, where the course consists of one. It tells so itself. */
  view?: CoreCourseModuleMainComponent;
  doRefresh(refresher?: unknown): Promise<unknown>;
}

/** The course page around a view, if any. */
export const CORE_COURSE_PAGE = new InjectionToken<CoreCoursePage>('CORE_COURSE_PAGE');
