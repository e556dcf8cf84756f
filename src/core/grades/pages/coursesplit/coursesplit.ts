import { AfterViewInit, Component, OnInit, ViewChild, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreNavParams } from '@providers/navigator';
import { CoreGradesCourseComponent } from '../../components/course/course';
import { CoreGradesHelperProvider } from '../../providers/helper';

/** The grades of a user in a course, with a single grade beside them. */
@Component({
  selector: 'page-core-grades-course-split',
  templateUrl: 'coursesplit.html',
  imports: [CoreGradesCourseComponent, CoreSplitViewComponent, PAGE_PARTS],
})
export class CoreGradesCourseSplitPage implements AfterViewInit, OnInit {
  private readonly gradesHelper = inject(CoreGradesHelperProvider);
  private readonly params = inject(CoreNavParams);

  readonly courseId: number = this.params.get('courseId');
  readonly userId?: number = this.params.get('userId');
  /** The id of the grade that is shown first. */
  readonly gradeId?: number = this.params.get('gradeId');
  ownerName?: string;

  @ViewChild(CoreSplitViewComponent) private readonly splitView!: CoreSplitViewComponent;

  async ngOnInit(): Promise<void> {
    this.ownerName = await this.gradesHelper.getOwnerName(this.courseId, this.userId);
  }

  ngAfterViewInit(): void {
    const { courseId, userId, gradeId } = this;
    if (gradeId) {
      void this.splitView.push('CoreGradesGradePage', { courseId, userId, gradeId });
    }
  }
}
