import { InjectionToken } from '@angular/core';

/** What activities use of the course page that they stand on. */
export interface CoreCoursePage {
  doRefresh(refresher?: unknown): Promise<unknown>;
}

/** The course page around a view, if any. */
export const CORE_COURSE_PAGE = new InjectionToken<CoreCoursePage>('CORE_COURSE_PAGE');
