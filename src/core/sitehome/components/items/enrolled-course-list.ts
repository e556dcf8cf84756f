import { Component, inject } from '@angular/core';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSiteHomeLinkComponent } from './link-item';

/** Opens the list of the user's own courses. */
@Component({
  selector: 'core-sitehome-enrolled-course-list',
  template: `
    @if (show) {
      <core-sitehome-link
        icon="fa-graduation-cap"
        label="core.courses.mycourses"
        page="CoreCoursesMyCoursesPage"
      />
    }
  `,
  imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeEnrolledCourseListComponent {
  readonly show = !inject(CoreCoursesProvider).isMyCoursesDisabledInSite();
}
