import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreCourseHelperProvider } from '@core/course/providers/helper';
import { CoreNavStack } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreCoursesProvider } from '../../providers/courses';
import type { CoreCoursesCourseData } from '../../site-functions';

/** The home of a site: the user's courses. */
@Component({
  selector: 'page-core-courses-dashboard',
  templateUrl: 'dashboard.html',
  imports: [PAGE_PARTS],
})
export class CoreCoursesDashboardPage implements OnInit {
  private readonly courseHelper = inject(CoreCourseHelperProvider);
  private readonly coursesProvider = inject(CoreCoursesProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly navCtrl = inject(CoreNavStack);

  courses: CoreCoursesCourseData[] = [];
  loaded = false;

  constructor() {
    reloadWhenSessionIsBack(() => this.doRefresh());
  }

  ngOnInit(): Promise<void> {
    return this.fetchCourses();
  }

  async doRefresh(refresher?: IonRefresher): Promise<void> {
    await this.coursesProvider.invalidateUserCourses().catch(() => undefined);
    await this.fetchCourses();
    void refresher?.complete();
  }

  protected openCourse(course: CoreCoursesCourseData): void {
    void this.courseHelper.openCourse(this.navCtrl, course);
  }

  private async fetchCourses(): Promise<void> {
    try {
      this.courses = await this.coursesProvider.getUserCourses();
    } catch (error) {
      void this.domUtils.showErrorModalDefault(error, 'core.courses.errorloadcourses', true);
    } finally {
      this.loaded = true;
    }
  }
}
