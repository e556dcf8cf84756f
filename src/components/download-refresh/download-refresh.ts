import { Component, EventEmitter, Input, Output } from '@angular/core';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Shows whether something is downloaded, and lets the user download it. */
@Component({ selector: 'core-download-refresh', template: '' })
export class CoreDownloadRefreshComponent {
  /** One of the download states. */
  @Input() status?: string;
  @Input({ transform: isTrueOrOne }) enabled = false;
  @Input({ transform: isTrueOrOne }) loading = true;
  /** Whether a newer version would be noticed. When not, what is downloaded can be downloaded again. */
  @Input({ transform: isTrueOrOne }) canTrustDownload = false;
  /** True to download again, false for a first download. */
  @Output() readonly action = new EventEmitter<boolean>();
}
