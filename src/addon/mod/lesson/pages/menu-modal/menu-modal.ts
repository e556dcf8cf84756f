import { Component, inject } from '@angular/core';
import { CoreFileComponent } from '@components/file/file';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreTextContextDirective, CoreTextPlace } from '@directives/text-context';
import { CoreGraduallyPipe } from '@pipes/gradually';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import type { CoreWSFile } from '@providers/ws';
import type { AddonModLessonPageRecord } from '../../site-functions';

/** The parameters of the page. */
export interface AddonModLessonMenuModalParams {
  pages: AddonModLessonPageRecord[];
  /** The id of the current page. */
  currentPage?: number;
  mediaFile?: CoreWSFile;
  textContext: CoreTextPlace;
}

/** The list of a lesson's pages and its media file, in a modal that closes with the id of the selected page. */
@Component({
  selector: 'page-addon-mod-lesson-menu-modal',
  templateUrl: './menu-modal.html',
  imports: [
    CoreFileComponent,
    CoreGraduallyPipe,
    CoreModalHeaderComponent,
    CoreTextContextDirective,
    PAGE_PARTS,
  ],
})
export class AddonModLessonMenuModalPage {
  protected readonly params = inject(CoreNavParams).data as AddonModLessonMenuModalParams;
  private readonly modal = inject<CoreModalRef<number>>(CoreModalRef);

  protected choose({ id }: AddonModLessonPageRecord): void {
    void this.modal.dismiss(id);
  }
}
