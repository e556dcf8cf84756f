import { Component, ViewChild, inject } from '@angular/core';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavStack } from '@providers/navigator';
import { CoreCoursesMyCoursesComponent } from '../../components/my-courses/my-courses';

/** The user's courses on a separate page. */
@Component({
  selector: 'page-core-courses-my-courses',
  templateUrl: 'my-courses.html',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCoursesMyCoursesComponent,
    PAGE_PARTS,
  ],
})
export class CoreCoursesMyCoursesPage {
  @ViewChild(CoreCoursesMyCoursesComponent) mcComponent?: CoreCoursesMyCoursesComponent;

  private readonly navCtrl = inject(CoreNavStack);

  openSearch(): void {
    void this.navCtrl.push('CoreCoursesSearchPage');
  }
}
