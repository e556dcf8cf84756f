import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { AddonCourseCompletionReportComponent } from '../../components/report/report';

/** The completion of a course by one of its participants. */
@Component({
  selector: 'page-addon-course-completion-report',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title>{{ 'addon.coursecompletion.coursecompletion' | translate }}</ion-title>
        <ion-buttons slot="end" />
      </ion-toolbar>
    </ion-header>
    <addon-course-completion-report [courseId]="courseId" [userId]="userId" />
  `,
  imports: [AddonCourseCompletionReportComponent, PAGE_PARTS],
})
export class AddonCourseCompletionReportPage {
  private readonly params = inject(CoreNavParams);

  readonly courseId: number = this.params.get('courseId');
  readonly userId?: number = this.params.get('userId');
}
