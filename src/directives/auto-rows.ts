import { Directive, EventEmitter, Output } from '@angular/core';

/** Lets a text area grow with its text. */
@Directive({ selector: 'textarea[core-auto-rows], ion-textarea[core-auto-rows]' })
export class CoreAutoRowsDirective {
  @Output() readonly onResize = new EventEmitter<void>();
}
