import { Component, Input, inject } from '@angular/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Stands where a list or page has nothing to show. Its content comes after the message. */
@Component({
  selector: 'core-empty-box',
  templateUrl: './empty-box.html',
  styleUrl: './empty-box.scss',
  imports: [CoreIconComponent],
})
export class CoreEmptyBoxComponent {
  /** Already translated. */
  @Input() message?: string;
  @Input() icon?: string;
  /** Address of a picture. An icon takes its place. */
  @Input() image?: string;
  /** Whether the box is small although it has a picture. */
  @Input({ transform: isTrueOrOne }) inline = false;

  /** What still waits for its contents isn't empty. */
  protected readonly loading = inject(CoreLoadingComponent, { optional: true });
}
