import { Directive, Input } from '@angular/core';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Gives the focus back to a field when its button is tapped. */
@Directive({ selector: '[core-keep-keyboard]' })
export class CoreKeepKeyboardDirective {
  /** On a field, finds its button; on a button, its field. */
  @Input('core-keep-keyboard') selector = '';
  @Input({ transform: isTrueOrOne }) inButton = false;
}
