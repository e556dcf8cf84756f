import { CoreCoursesCourseListItemComponent } from './course-list-item/course-list-item';
import { CoreCoursesCourseOptionsMenuComponent } from './course-options-menu/course-options-menu';
import { CoreCoursesCourseProgressComponent } from './course-progress/course-progress';
import { CoreCoursesMyCoursesComponent } from './my-courses/my-courses';

/** What the pages of site plugins can use to list courses. */
export const CoreCoursesComponentsModule = [
  CoreCoursesCourseProgressComponent,
  CoreCoursesCourseListItemComponent,
  CoreCoursesCourseOptionsMenuComponent,
  CoreCoursesMyCoursesComponent,
];
