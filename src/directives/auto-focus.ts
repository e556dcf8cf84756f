import { Directive, Input } from '@angular/core';

/** Focuses a field when its page has opened. */
@Directive({ selector: '[core-auto-focus]' })
export class CoreAutoFocusDirective {
  @Input('core-auto-focus') coreAutoFocus: boolean | string | number = true;
}
