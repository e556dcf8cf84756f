import { Directive } from '@angular/core';

/** Marks the floating button of a page. */
@Directive({ selector: '[core-fab]' })
export class CoreFabDirective {}
