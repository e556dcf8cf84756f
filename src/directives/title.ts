import { Directive } from '@angular/core';

/**
 * Allows titles to have several lines. The framework only allows that for small titles; `theme/_headers.scss` restores
 * the normal size.
 */
@Directive({ selector: 'ion-title', host: { class: 'title-small' } })
export class CoreTitleDirective {}
