import { Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreFileEntry } from '@providers/file';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** A file in the folder of the app. */
@Component({ selector: 'core-local-file', template: '' })
export class CoreLocalFileComponent {
  @Input() file?: any;
  /** Whether the file can be renamed and deleted. */
  @Input({ transform: isTrueOrOne }) manage = false;
  /** Whether a tap is reported and doesn't open the file. */
  @Input({ transform: isTrueOrOne }) overrideClick = false;
  @Output() readonly onDelete = new EventEmitter<void>();
  @Output() readonly onRename = new EventEmitter<{ file: CoreFileEntry }>();
  @Output() readonly onClick = new EventEmitter<void>();
}
