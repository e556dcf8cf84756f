import { Component, inject } from '@angular/core';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSiteHomeLinkComponent } from './link-item';

/** Opens the list of all courses on the site. */
@Component({
  selector: 'core-sitehome-all-course-list',
  template: `
    @if (show) {
      <core-sitehome-link
        icon="fa-graduation-cap"
        label="core.courses.availablecourses"
        page="CoreCoursesAvailableCoursesPage"
      />
    }
  `,
  imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeAllCourseListComponent {
  readonly show = inject(CoreCoursesProvider).isGetCoursesByFieldAvailable();
}
