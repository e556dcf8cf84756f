import { ChangeDetectorRef, Component, ViewChild, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';

/** One picture on a separate page. A tap shows it at its original size, another tap fits it to the screen again. */
@Component({
  selector: 'page-core-viewer-image',
  templateUrl: 'image.html',
  styleUrl: 'image.scss',
  imports: [PAGE_PARTS, CoreModalHeaderComponent],
})
export class CoreViewerImagePage {
  private readonly params = inject(CoreNavParams);

  readonly title: string = this.params.get('title');
  /** The address of the picture. */
  readonly image: string = this.params.get('image');
  isZoomed = false;

  @ViewChild('content', { static: true }) private readonly content!: IonContent;
  private readonly changeDetector = inject(ChangeDetectorRef);

  /** Scrolls to the position that was tapped. */
  protected async zoom({ detail, clientX, clientY }: MouseEvent, picture: HTMLElement): Promise<void> {
    const before = picture.getBoundingClientRect();
    // Clicks by keyboard have no position.
    const [x, y] = detail
      ? [(clientX - before.left) / before.width, (clientY - before.top) / before.height]
      : [0.5, 0.5];
    this.isZoomed = !this.isZoomed;
    this.changeDetector.detectChanges();

    const scroller = await this.content.getScrollElement();
    const [room, after] = [scroller, picture].map(element => element.getBoundingClientRect());
    scroller.scrollBy(
      after.left + x * after.width - room.left - room.width / 2,
      after.top + y * after.height - room.top - room.height / 2,
    );
  }
}
