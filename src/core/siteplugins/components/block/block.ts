import { Component, Injector, OnChanges, ViewChild, inject } from '@angular/core';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import type { CoreSitePluginsInitResult } from '../../types';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** A block with a plugin's content. */
@Component({
  selector: 'core-site-plugins-block',
  template: `
    @if (component && method) {
      <core-site-plugins-plugin-content
        [component]="component"
        [method]="method"
        [args]="args"
        [initResult]="initResult"
      />
    }
  `,
  imports: [CoreSitePluginsPluginContentComponent],
})
export class CoreSitePluginsBlockComponent extends CoreBlockBaseComponent implements OnChanges {
  component?: string;
  method?: string;
  args?: Record<string, unknown>;
  initResult?: CoreSitePluginsInitResult;

  @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

  private readonly blocks = inject(CoreBlockDelegate);
  private readonly sitePlugins = inject(CoreSitePluginsProvider);

  constructor() {
    super(inject(Injector), 'CoreSitePluginsBlockComponent');
  }

  ngOnChanges(): void {
    const handler =
      !this.component && this.block
        ? this.sitePlugins.getSitePluginHandler(this.blocks.getHandlerName(this.block.name))
        : undefined;
    if (handler) {
      this.component = handler.plugin.component;
      this.method = handler.handlerSchema.method;
      this.args = { contextlevel: this.contextLevel, instanceid: this.instanceId };
      this.initResult = handler.initResult;
    }
  }

  override async invalidateContent(): Promise<void> {
    if (this.component && this.method) {
      await this.sitePlugins.invalidateContent(this.component, this.method, this.args);
    }
  }

  /** The first time, the content loads itself. */
  override async fetchContent(refresh?: boolean): Promise<void> {
    if (refresh) {
      await this.content?.fetchContent(true);
    }
  }
}
