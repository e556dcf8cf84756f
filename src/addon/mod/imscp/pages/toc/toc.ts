import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseTocComponent, CoreCourseTocEntry } from '@core/course/components/toc/toc';
import { CoreNavParams } from '@providers/navigator';
import type { AddonModImscpTocItem } from '../../site-functions';

/** A modal with the pages of a content package. Its result is the path of the chosen one. */
@Component({
  selector: 'page-addon-mod-imscp-toc',
  template: `
    <core-course-toc
      [heading]="'addon.mod_imscp.toc' | translate"
      [entries]="entries"
      [selected]="params.get('selected')"
      [moduleId]="params.get('moduleId')"
      [courseId]="params.get('courseId')"
    />
  `,
  imports: [CoreCourseTocComponent, TranslatePipe],
})
export class AddonModImscpTocPage {
  protected readonly params = inject(CoreNavParams);
  protected readonly entries = this.makeEntries();

  private makeEntries(): CoreCourseTocEntry[] {
    const items: AddonModImscpTocItem[] = this.params.get('items') ?? [];
    const top = Math.min(...items.map(({ level }) => Number(level) || 0));

    return items.map(({ href, title, level }) => ({
      id: href,
      title,
      depth: (Number(level) || 0) - top,
    }));
  }
}
