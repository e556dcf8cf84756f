import { CoreCoursesCourseListItemComponent } from './course-list-item/course-list-item';
import { CoreCoursesCourseOptionsMenuComponent } from './course-options-menu/course-options-menu';
import { CoreCoursesCourseProgressComponent } from './course-progress/course-progress';
import { CoreCoursesMyCoursesComponent } from './my-courses/my-courses';

/** Components for lists of courses that the pages of site plugins can use. */
export const CoreCoursesComponentsModule = [
  CoreCoursesCourseProgressComponent,
  CoreCoursesCourseListItemComponent,
  CoreCoursesCourseOptionsMenuComponent,
  CoreCoursesMyCoursesComponent,
];
