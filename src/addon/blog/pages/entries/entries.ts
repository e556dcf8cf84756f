import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { AddonBlogEntriesComponent } from '../../components/entries/entries';

/** Blog entries. Without parameters, all entries that the user may see. */
@Component({
  selector: 'page-addon-blog-entries',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title>{{ 'addon.blog.blogentries' | translate }}</ion-title>
        <ion-buttons slot="end" />
      </ion-toolbar>
    </ion-header>
    <addon-blog-entries
      [userId]="params.get('userId')"
      [courseId]="params.get('courseId')"
      [cmId]="params.get('cmId')"
      [entryId]="params.get('entryId')"
      [groupId]="params.get('groupId')"
      [tagId]="params.get('tagId')"
    />
  `,
  imports: [AddonBlogEntriesComponent, PAGE_PARTS],
})
export class AddonBlogEntriesPage {
  protected readonly params = inject(CoreNavParams);
}
