import { Component, inject } from '@angular/core';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSiteHomeLinkComponent } from './link-item';

/** Opens the search for courses. */
@Component({
  selector: 'core-sitehome-course-search',
  template: `
    @if (show) {
      <core-sitehome-link icon="search" label="core.courses.searchcourses" page="CoreCoursesSearchPage" />
    }
  `,
  imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeCourseSearchComponent {
  readonly show = !inject(CoreCoursesProvider).isSearchCoursesDisabledInSite();
}
