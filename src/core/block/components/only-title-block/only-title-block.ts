import { Component, Injector, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { injectPageStack } from '@components/split-view/page-stack';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/helper';
import { CoreBlockBaseComponent } from '../../classes/base-block-component';

/** A block that only consists of a link to a page. */
@Component({
  selector: 'core-block-only-title',
  template: `
    <ion-item button detail (click)="gotoBlock()">
      <ion-label>
        <h2>{{ title ?? '' | translate }}</h2>
      </ion-label>
    </ion-item>
  `,
  imports: [PAGE_PARTS],
})
export class CoreBlockOnlyTitleComponent extends CoreBlockBaseComponent {
  private readonly linkHelper = inject(CoreContentLinksHelperProvider);
  private readonly navCtrl = injectPageStack();

  constructor() {
    super(inject(Injector), 'CoreBlockOnlyTitleComponent');
  }

  protected gotoBlock(): void {
    void this.linkHelper.goInSite(this.navCtrl, this.link!, this.linkParams);
  }
}
