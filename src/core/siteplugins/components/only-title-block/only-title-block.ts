import { Component, Injector, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { injectPageStack } from '@components/split-view/page-stack';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';

/** A block that only consists of a link to a plugin's page. */
@Component({
  selector: 'core-siteplugins-only-title-block',
  template: `
    <ion-item button detail (click)="gotoBlock()">
      <ion-label class="ion-text-wrap">
        <h2>{{ title ?? '' | translate }}</h2>
      </ion-label>
    </ion-item>
  `,
  imports: [PAGE_PARTS],
})
export class CoreSitePluginsOnlyTitleBlockComponent extends CoreBlockBaseComponent {
  private readonly blocks = inject(CoreBlockDelegate);
  private readonly navCtrl = injectPageStack();
  private readonly sitePlugins = inject(CoreSitePluginsProvider);

  constructor() {
    super(inject(Injector), 'CoreSitePluginsOnlyTitleBlockComponent');
  }

  gotoBlock(): void {
    const handler = this.sitePlugins.getSitePluginHandler(this.blocks.getHandlerName(this.block?.name ?? ''));
    if (handler) {
      void this.navCtrl?.push('CoreSitePluginsPluginPage', {
        title: this.title,
        component: handler.plugin.component,
        method: handler.handlerSchema.method,
        initResult: handler.initResult,
        args: { contextlevel: this.contextLevel, instanceid: this.instanceId },
      });
    }
  }
}
