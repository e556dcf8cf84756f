import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseTocComponent, CoreCourseTocEntry } from '@core/course/components/toc/toc';
import { CoreNavParams } from '@providers/navigator';
import type { AddonModBookChapterEntry } from '../../providers/book';
import type { AddonModBookRecord } from '../../site-functions';

const PLAIN = 0;
const NUMBERS = 1;
const DOTS = 2;

/** The chapters of a book, in a modal, which closes with the id of the chosen one. */
@Component({
  selector: 'page-addon-mod-book-toc',
  template: `
    <core-course-toc
      [heading]="'addon.mod_book.toc' | translate"
      [entries]="entries"
      [selected]="params.get('selected')"
      [moduleId]="params.get('moduleId')"
      [courseId]="params.get('courseId')"
    />
  `,
  imports: [CoreCourseTocComponent, TranslatePipe],
})
export class AddonModBookTocPage {
  protected readonly params = inject(CoreNavParams);
  protected readonly entries = this.makeEntries();

  private makeEntries(): CoreCourseTocEntry[] {
    const chapters: AddonModBookChapterEntry[] = this.params.get('chapters') ?? [];
    const book: AddonModBookRecord | undefined = this.params.get('book');
    const numbering = book?.numbering ?? NUMBERS;

    return chapters.map(({ id, title, number, hidden }) => ({
      id,
      title,
      // The numbers of chapters have one part, those of subchapters two.
      depth: numbering === PLAIN ? 0 : number.split('.').length - 2,
      number: { [NUMBERS]: number, [DOTS]: '•' }[numbering],
      isHidden: hidden,
    }));
  }
}
