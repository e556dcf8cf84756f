import { Component, EventEmitter, Input, Output } from '@angular/core';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** A file of the site: its name, whether it is on the device, and a tap that opens it. */
@Component({ selector: 'core-file', template: '' })
export class CoreFileComponent {
  @Input() file?: any;
  @Input() component?: string;
  @Input() componentId?: string | number;
  @Input({ transform: isTrueOrOne }) canDelete = false;
  @Input({ transform: isTrueOrOne }) alwaysDownload = false;
  @Input({ transform: isTrueOrOne }) canDownload = true;
  @Input({ transform: isTrueOrOne }) showSize = true;
  @Input({ transform: isTrueOrOne }) showTime = true;
  @Output() readonly onDelete = new EventEmitter<void>();
}
