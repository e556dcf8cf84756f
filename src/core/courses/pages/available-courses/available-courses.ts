import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { allPromises } from '@providers/utils/async';
import { CoreCoursesCourseListComponent } from '../../components/course-list/course-list';
import { CoreCoursesProvider } from '../../providers/courses';
import type { CoreCoursesCourseData } from '../../site-functions';

/** All courses that a user can see on a site. */
@Component({
  selector: 'page-core-courses-available-courses',
  templateUrl: 'available-courses.html',
  imports: [CoreCoursesCourseListComponent, CoreLoadFailureComponent, PAGE_PARTS],
})
export class CoreCoursesAvailableCoursesPage implements OnInit {
  private readonly coursesProvider = inject(CoreCoursesProvider);
  private readonly siteHomeId = inject(CoreSitesProvider).getCurrentSiteHomeId();
  private readonly tellLoadFailure = injectLoadFailureTeller();

  courses: CoreCoursesCourseData[] = [];
  coursesLoaded = false;
  protected hasFailed = false;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshCourses());
  }

  ngOnInit(): Promise<void> {
    return this.loadCourses();
  }

  async refreshCourses(refresher?: IonRefresher): Promise<void> {
    await allPromises([
      this.coursesProvider.invalidateUserCourses(),
      this.coursesProvider.invalidateCoursesByField(),
    ]).catch(() => undefined);
    await this.loadCourses();
    void refresher?.complete();
  }

  private async loadCourses(): Promise<void> {
    try {
      const [courses] = await Promise.all([
        this.coursesProvider.getCoursesByField(),
        // Needed for marking the user's own courses.
        this.coursesProvider.getUserCourses().catch(() => undefined),
      ]);
      this.courses = courses.filter(({ id }) => id !== this.siteHomeId);
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'core.courses.errorloadcourses');
    } finally {
      this.coursesLoaded = true;
    }
  }
}
