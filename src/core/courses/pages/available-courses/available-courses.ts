import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { PAGE_PARTS } from '@components/page-parts';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { allPromises } from '@providers/utils/async';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCoursesProvider } from '../../providers/courses';
import type { CoreCoursesCourseData } from '../../site-functions';

/** All courses that a site offers the user. */
@Component({
  selector: 'page-core-courses-available-courses',
  templateUrl: 'available-courses.html',
  imports: [CoreCoursesCourseListItemComponent, PAGE_PARTS],
})
export class CoreCoursesAvailableCoursesPage implements OnInit {
  private readonly coursesProvider = inject(CoreCoursesProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly siteHomeId = inject(CoreSitesProvider).getCurrentSiteHomeId();

  courses: CoreCoursesCourseData[] = [];
  coursesLoaded = false;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshCourses());
  }

  async ngOnInit(): Promise<void> {
    await this.loadCourses();
    this.coursesLoaded = true;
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
      const courses = await this.coursesProvider.getCoursesByField();
      this.courses = courses.filter(({ id }) => id !== this.siteHomeId);
    } catch (error) {
      void this.domUtils.showErrorModalDefault(error, 'core.courses.errorloadcourses', true);
    }
  }
}
