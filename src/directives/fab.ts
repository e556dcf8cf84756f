import { Directive } from '@angular/core';

/** Marks the floating button of a page, so that styles can leave space for it below the page's content. */
@Directive({ selector: '[core-fab]' })
export class CoreFabDirective {}
