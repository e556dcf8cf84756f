import { Component, inject } from '@angular/core';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSiteHomeLinkComponent } from './link-item';

/** Opens the course categories. */
@Component({
  selector: 'core-sitehome-categories',
  template: `
    @if (show) {
      <core-sitehome-link icon="folder" label="core.courses.categories" page="CoreCoursesCategoriesPage" />
    }
  `,
  imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeCategoriesComponent {
  readonly show = inject(CoreCoursesProvider).isGetCoursesByFieldAvailable();
}
