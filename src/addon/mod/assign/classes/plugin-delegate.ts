import { inject } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@classes/delegate';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import type { AddonModAssignPluginData } from '../site-functions';

/** What the registries of both kinds of plugins have in common. */
export abstract class AddonModAssignPluginDelegate<
  Handler extends CoreDelegateHandler,
> extends CoreDelegate<Handler> {
  protected override handlerNameProperty = 'type';

  constructor(name: string) {
    super(name, inject(CoreLoggerProvider), inject(CoreSitesProvider), inject(CoreEventsProvider));
  }

  /** What the user knows it by. */
  getPluginName(plugin: AddonModAssignPluginData): string | undefined {
    return this.executeFunctionOnEnabled(plugin.type, 'getPluginName', [plugin]);
  }

  isPluginSupported(pluginType: string): boolean {
    return this.hasHandler(pluginType, true);
  }

  /** A submission may be open sooner than what knows its plugins. */
  protected async ask<Name extends keyof Handler & string>(
    type: string,
    name: Name,
    ...params: Parameters<Extract<Handler[Name], (...args: any[]) => unknown>>
  ): Promise<any> {
    if (this.sitesProvider.getCurrentSiteId()) {
      await this.handlersInitPromise;
    }

    return this.executeFunctionOnEnabled(type, name, params);
  }
}
