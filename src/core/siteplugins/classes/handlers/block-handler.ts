import type { Injector, Type } from '@angular/core';
import type { CoreBlockHandler, CoreBlockHandlerData } from '@core/block/providers/delegate';
import type { CoreBlockRecord } from '@core/block/site-functions';
import type { CoreSitePluginsHandlerSchema, CoreSitePluginsInitResult } from '../../types';
import { CoreSitePluginsBaseHandler } from './base-handler';

export class CoreSitePluginsBlockHandler extends CoreSitePluginsBaseHandler implements CoreBlockHandler {
  /** @param title Translation key. */
  constructor(
    name: string,
    readonly title: string,
    readonly blockName: string,
    readonly handlerSchema: CoreSitePluginsHandlerSchema,
    readonly initResult: CoreSitePluginsInitResult,
  ) {
    super(name);
  }

  async getDisplayData(_injector: Injector, { name }: CoreBlockRecord): Promise<CoreBlockHandlerData> {
    return {
      title: this.title,
      class: this.handlerSchema.displaydata?.class || `block_${name}`,
      component: await this.getComponent(),
    };
  }

  private async getComponent(): Promise<Type<unknown>> {
    switch (this.handlerSchema.displaydata?.type) {
      case 'title':
        return (await import('../../components/only-title-block/only-title-block'))
          .CoreSitePluginsOnlyTitleBlockComponent;
      case 'prerendered':
        return (await import('@core/block/components/pre-rendered-block/pre-rendered-block'))
          .CoreBlockPreRenderedComponent;
      default:
        return (await import('../../components/block/block')).CoreSitePluginsBlockComponent;
    }
  }
}
