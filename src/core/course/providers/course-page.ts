import { InjectionToken } from '@angular/core';
import type { CoreCourseModuleMainComponent } from './module-delegate';

/** The methods of the course page that activities use. */
export interface CoreCoursePage {
  /** The activity's view, if the course consists of one activity. The view registers itself. */
  view?: CoreCourseModuleMainComponent;
  doRefresh(refresher?: unknown): Promise<unknown>;
}

/** The course page that contains a view, if any. */
export const CORE_COURSE_PAGE = new InjectionToken<CoreCoursePage>('CORE_COURSE_PAGE');
