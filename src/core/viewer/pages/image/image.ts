import { Component, inject } from '@angular/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

/** One picture on a screen of its own. A tap shows it in its own size, another one fits it to the screen again. */
@Component({
  selector: 'page-core-viewer-image',
  templateUrl: 'image.html',
  styleUrl: 'image.scss',
  imports: [PAGE_PARTS, CoreModalHeaderComponent],
})
export class CoreViewerImagePage {
  private readonly params = inject(CoreNavParams);
  private readonly modal = inject(CoreModalRef, { optional: true });

  readonly title: string = this.params.get('title');
  /** The address of the picture. */
  readonly image: string = this.params.get('image');
  isZoomed = false;
}
