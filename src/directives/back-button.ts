import { Directive } from '@angular/core';

/** Marks the header bar of a page. */
@Directive({ selector: '[core-back-button]' })
export class CoreBackButtonDirective {}
