import { Directive, Input } from '@angular/core';

/** Opens a file of the site with a tap, and downloads it first if need be. */
@Directive({ selector: '[core-download-file]' })
export class CoreDownloadFileDirective {
  @Input('core-download-file') file?: any;
  @Input() component?: string;
  @Input() componentId?: string | number;
}
