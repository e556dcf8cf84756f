import { Component, OnInit, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { CoreGradesCourseComponent } from '../../components/course/course';
import { CoreGradesHelperProvider } from '../../providers/helper';

/** The grades of a user in a course. */
@Component({
  selector: 'page-core-grades-course',
  templateUrl: 'course.html',
  imports: [CoreGradesCourseComponent, PAGE_PARTS],
})
export class CoreGradesCoursePage implements OnInit {
  private readonly gradesHelper = inject(CoreGradesHelperProvider);
  private readonly params = inject(CoreNavParams);

  readonly courseId: number = this.params.get('courseId');
  readonly userId?: number = this.params.get('userId');
  ownerName?: string;

  async ngOnInit(): Promise<void> {
    this.ownerName = await this.gradesHelper.getOwnerName(this.courseId, this.userId);
  }
}
