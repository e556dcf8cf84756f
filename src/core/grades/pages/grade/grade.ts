import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreExternalContentDirective } from '@directives/external-content';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { CoreOthersNews } from '@providers/others-news';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreGradesProvider } from '../../providers/grades';
import { CoreGradesFormattedRow, CoreGradesHelperProvider } from '../../providers/helper';
import { TITLES } from '../../titles';

/** A single grade with all its details. */
@Component({
  selector: 'page-core-grades-grade',
  templateUrl: 'grade.html',
  styleUrl: 'grade.scss',
  imports: [CoreExternalContentDirective, CoreLoadFailureComponent, NgTemplateOutlet, PAGE_PARTS],
})
export class CoreGradesGradePage implements OnInit {
  private readonly params = inject(CoreNavParams);
  private readonly gradesProvider = inject(CoreGradesProvider);
  private readonly gradesHelper = inject(CoreGradesHelperProvider);
  private readonly news = new CoreOthersNews(() => this.fetchGrade());
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly courseId: number = this.params.get('courseId');
  readonly userId?: number = this.params.get('userId');
  readonly gradeId: number = this.params.get('gradeId');
  grade?: CoreGradesFormattedRow;
  gradeLoaded = false;
  protected hasFailed = false;

  protected readonly titles = TITLES;
  /** The values before the feedback, in this order. */
  protected readonly figures = [
    'weight',
    'grade',
    'range',
    'percentage',
    'lettergrade',
    'rank',
    'average',
  ] as const;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshGrade());
  }

  ngOnInit(): Promise<void> {
    return this.fetchGrade();
  }

  async refreshGrade(refresher?: IonRefresher): Promise<void> {
    await this.gradesProvider.invalidateCourseGradesData(this.courseId, this.userId).catch(() => undefined);
    await this.fetchGrade();
    void refresher?.complete();
  }

  private async fetchGrade(): Promise<void> {
    try {
      await this.news.show(async () => {
        this.grade = await this.gradesHelper.getGradeItem(this.courseId, this.gradeId, this.userId);
        this.hasFailed = false;
      });
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'core.grades.errorloadinggrades');
    } finally {
      this.gradeLoaded = true;
    }
  }
}
