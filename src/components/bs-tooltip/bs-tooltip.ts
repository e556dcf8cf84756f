import { Component, inject } from '@angular/core';
import { CoreNavParams } from '@providers/navigator';

/** Shows the tooltip of an element of a site's text, in a popover. */
@Component({
  selector: 'core-bs-tooltip',
  template: `
    @if (html) {
      <div class="ion-padding" [innerHTML]="content"></div>
    } @else {
      <div class="ion-padding">{{ content }}</div>
    }
  `,
})
export class CoreBSTooltipComponent {
  private readonly params = inject(CoreNavParams);

  protected readonly content = this.params.get<string>('content') ?? '';
  /** Whether the content is HTML. */
  protected readonly html = !!this.params.get<boolean>('html');
}
