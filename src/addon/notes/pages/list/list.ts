import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { AddonNotesListComponent } from '../../components/list/list';

/** The notes about a user in a course. */
@Component({
  selector: 'page-addon-notes-list',
  templateUrl: 'list.html',
  imports: [AddonNotesListComponent, PAGE_PARTS],
})
export class AddonNotesListPage {
  private readonly params = inject(CoreNavParams);

  readonly courseId: number = this.params.get('courseId');
  readonly userId?: number = this.params.get('userId');
}
