import { Component, inject } from '@angular/core';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';

/** A web page inside the app. */
@Component({
  selector: 'page-core-viewer-iframe',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title>{{ title }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content class="core-wide" [scrollY]="false">
      <core-iframe [src]="url" />
    </ion-content>
  `,
  imports: [PAGE_PARTS, CoreIframeComponent],
})
export class CoreViewerIframePage {
  private readonly params = inject(CoreNavParams);

  readonly title: string = this.params.get('title');
  readonly url: string = this.params.get('url');
}
