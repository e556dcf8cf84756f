import { Component, ElementRef, Input, inject } from '@angular/core';
import { CoreIframeComponent } from '@components/iframe/iframe';

/** Plays an H5P package, in the site's own frame. */
@Component({
  selector: 'core-h5p-player',
  template: '<core-iframe [src]="src" iframeHeight="400" [allowFullscreen]="true" />',
  styles: `
    :host {
      display: block;
    }
  `,
  imports: [CoreIframeComponent],
})
export class CoreH5PPlayerComponent {
  /** The site's address that plays the package. */
  @Input() src?: string;
  @Input() component?: string;
  @Input() componentId?: string | number;

  readonly elementRef: ElementRef<HTMLElement> = inject(ElementRef);
}
