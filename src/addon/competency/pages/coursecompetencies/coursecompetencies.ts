import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { AddonCompetencyCourseComponent } from '../../components/course/course';

/** The competencies of a course, with a user's progress. */
@Component({
  selector: 'page-addon-competency-coursecompetencies',
  templateUrl: 'coursecompetencies.html',
  imports: [AddonCompetencyCourseComponent, PAGE_PARTS],
})
export class AddonCompetencyCourseCompetenciesPage {
  private readonly params = inject(CoreNavParams);

  readonly courseId: number = this.params.get('courseId');
  readonly userId?: number = this.params.get('userId');
}
