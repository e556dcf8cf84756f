import { Component, inject } from '@angular/core';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNavParams } from '@providers/navigator';

/** Shows the tooltip of an element in a site's text, in a popover. */
@Component({
  selector: 'core-bs-tooltip',
  template: `
    <div class="ion-padding">
      @if (html) {
        <core-format-text [text]="content" />
      } @else {
        {{ content }}
      }
    </div>
  `,
  imports: [CoreFormatTextDirective],
})
export class CoreBSTooltipComponent {
  private readonly params = inject(CoreNavParams);

  protected readonly content: string = this.params.get('content') ?? '';
  /** Whether the content is HTML. */
  protected readonly html = !!this.params.get('html');
}
