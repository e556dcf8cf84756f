import { Component, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreGraduallyPipe } from '@pipes/gradually';
import { CoreNoTagsPipe } from '@pipes/no-tags';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreOthersNews } from '@providers/others-news';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreGradesCourseGrade, CoreGradesProvider } from '../../providers/grades';
import { CoreGradesHelperProvider } from '../../providers/helper';

/** The user's total grade in each course. */
@Component({
  selector: 'page-core-grades-courses',
  templateUrl: 'courses.html',
  imports: [CoreLoadFailureComponent, CoreSplitViewComponent, CoreGraduallyPipe, CoreNoTagsPipe, PAGE_PARTS],
})
export class CoreGradesCoursesPage implements OnInit {
  private readonly gradesProvider = inject(CoreGradesProvider);
  private readonly gradesHelper = inject(CoreGradesHelperProvider);
  private readonly news = new CoreOthersNews(() => this.fetchGrades());
  private readonly tellLoadFailure = injectLoadFailureTeller();

  grades: CoreGradesCourseGrade[] = [];
  gradesLoaded = false;
  protected hasFailed = false;
  /** The id of the course that was opened last. */
  courseId?: number;
  /** Default: the site's user. */
  userId?: number;

  @ViewChild(CoreSplitViewComponent) private readonly splitView!: CoreSplitViewComponent;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshGrades());
  }

  async ngOnInit(): Promise<void> {
    await this.fetchGrades();
    // If this fails, the user needn't know.
    await this.gradesProvider.logCoursesGradesView().catch(() => undefined);
  }

  async refreshGrades(refresher?: IonRefresher): Promise<void> {
    await this.gradesProvider.invalidateCoursesGradesData().catch(() => undefined);
    await this.fetchGrades();
    void refresher?.complete();
  }

  async gotoCourseGrades(courseId: number): Promise<void> {
    if (await this.splitView.push('CoreGradesCoursePage', { courseId, userId: this.userId })) {
      this.courseId = courseId;
    }
  }

  private async fetchGrades(): Promise<void> {
    try {
      await this.news.show(async () => {
        const grades = await this.gradesProvider.getCoursesGradesData();
        this.grades = await this.gradesHelper.fillGradesCourseNames(grades);
        this.hasFailed = false;
      });
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'core.grades.errorloadinggrades');
    } finally {
      this.gradesLoaded = true;
    }
  }
}
