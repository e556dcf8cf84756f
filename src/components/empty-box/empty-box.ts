import { Component, Input, inject } from '@angular/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Shown if a list or page is empty. Its content comes after the message. */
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
  /** Address of a picture, which replaces the icon. */
  @Input() image?: string;
  /** Whether the box is small even with a picture. */
  @Input({ transform: isTrueOrOne }) inline = false;

  /** A part whose content is still loading isn't empty. */
  protected readonly loading = inject(CoreLoadingComponent, { optional: true });
}
