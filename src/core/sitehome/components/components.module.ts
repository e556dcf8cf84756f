import { CoreSiteHomeIndexComponent } from './index/index';
import { CoreSiteHomeAllCourseListComponent } from './items/all-course-list';
import { CoreSiteHomeCategoriesComponent } from './items/categories';
import { CoreSiteHomeCourseSearchComponent } from './items/course-search';
import { CoreSiteHomeEnrolledCourseListComponent } from './items/enrolled-course-list';
import { CoreSiteHomeNewsComponent } from './items/news';

/** Components for the site home that the pages of site plugins can use. */
export const CoreSiteHomeComponentsModule = [
  CoreSiteHomeIndexComponent,
  CoreSiteHomeAllCourseListComponent,
  CoreSiteHomeCategoriesComponent,
  CoreSiteHomeCourseSearchComponent,
  CoreSiteHomeEnrolledCourseListComponent,
  CoreSiteHomeNewsComponent,
];
