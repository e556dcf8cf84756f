import { Directive } from '@angular/core';

/** Lets titles take several lines. The framework allows it for small ones only; `theme/_headers.scss` undoes the rest. */
@Directive({ selector: 'ion-title', host: { class: 'title-small' } })
export class CoreTitleDirective {}
