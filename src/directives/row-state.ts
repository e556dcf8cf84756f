import { Directive, ElementRef, Input, OnChanges, inject } from '@angular/core';
import { untilDrawn } from '@providers/utils/dom/elements';

/**
 * Lets readers know that a row is open, or the current one. The framework's row has its button inside, and passes only
 * its name on to it.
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
