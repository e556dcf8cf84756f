import { Directive, EventEmitter, Output } from '@angular/core';

/** Tells when an element is pressed and held. */
@Directive({ selector: '[longPress]' })
export class CoreLongPressDirective {
  @Output() readonly longPress = new EventEmitter<any>();
}
