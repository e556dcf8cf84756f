import { Directive, ElementRef, Input, OnChanges, inject } from '@angular/core';
import { untilDrawn } from '@providers/utils/dom/elements';

/**
 * Tells screen readers that a row is expanded or the current one. The framework's row contains the real button, but only
 * passes its name on to it.
 */
@Directive({ selector: 'ion-item[aria-expanded], ion-item[aria-current]' })
export class CoreRowStateDirective implements OnChanges {
  @Input('aria-expanded') expanded?: boolean;
  @Input('aria-current') current?: boolean;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;

  async ngOnChanges(): Promise<void> {
    await untilDrawn(this.element);
    const button = this.element.shadowRoot?.querySelector('button');
    if (button) {
      button.ariaExpanded = this.expanded === undefined ? null : String(this.expanded);
      button.ariaCurrent = this.current ? 'true' : null;
    }
  }
}
