import { Component, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { CoreSitePluginsBasePage } from '../../classes/plugin-page';
import { CoreSitePluginsPluginContentComponent } from '../../components/plugin-content/plugin-content';
import type { CoreSitePluginsPluginPageParams } from '../../types';

/** Any content of a plugin. */
@Component({
  selector: 'page-core-site-plugins-plugin',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title><core-format-text [text]="(title && (title | translate)) || ''" /></ion-title>
        <ion-buttons slot="end"><core-context-menu /></ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-refresher
        #refresher
        slot="fixed"
        [disabled]="!content?.dataLoaded"
        (ionRefresh)="refreshData(refresher)"
      >
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      @if (component && method) {
        <core-site-plugins-plugin-content
          [component]="component"
          [method]="method"
          [args]="args"
          [preSets]="preSets"
          [initResult]="initResult"
          [data]="jsData"
          [pageTitle]="title"
        />
      }
    </ion-content>
  `,
  imports: [CoreSitePluginsPluginContentComponent, PAGE_PARTS],
})
export class CoreSitePluginsPluginPage extends CoreSitePluginsBasePage {
  private readonly params = inject(CoreNavParams).data as CoreSitePluginsPluginPageParams;

  readonly title = this.params.title;
  readonly component = this.params.component;
  readonly method = this.params.method;
  readonly args = this.params.args;
  readonly initResult = this.params.initResult;
  readonly jsData = this.params.jsData;
  readonly preSets = this.params.preSets;

  @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

  async refreshData(refresher: IonRefresher): Promise<void> {
    try {
      await this.content?.refreshContent(false);
    } finally {
      void refresher.complete();
    }
  }
}
