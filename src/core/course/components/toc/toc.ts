import { Component, Input, inject } from '@angular/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef } from '@providers/navigator';

export interface CoreCourseTocEntry {
  /** Empty for a heading without a page. */
  id: string;
  title: string;
  /** Its level in the table. */
  depth: number;
  /** Shown before the title. */
  number?: string;
  isHidden?: boolean;
}

/** The table of contents of a resource, in a modal that closes with the id of the chosen entry. */
@Component({
  selector: 'core-course-toc',
  templateUrl: 'toc.html',
  styleUrl: 'toc.scss',
  imports: [CoreModalHeaderComponent, PAGE_PARTS],
})
export class CoreCourseTocComponent {
  @Input({ required: true }) heading!: string;
  @Input({ required: true }) entries!: CoreCourseTocEntry[];
  @Input() selected?: string;
  @Input() moduleId?: number;
  @Input() courseId?: number;

  private readonly modal = inject<CoreModalRef<string>>(CoreModalRef);

  protected choose({ id }: CoreCourseTocEntry): void {
    void this.modal.dismiss(id);
  }
}
