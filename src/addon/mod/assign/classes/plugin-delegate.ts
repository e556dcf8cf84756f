import { inject } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@classes/delegate';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreWSFile } from '@providers/ws';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';

/** What plugins of submissions and of feedback have in common. */
export interface AddonModAssignPluginHandler extends CoreDelegateHandler {
  /** The handler's key, such as "onlinetext" or "comments". */
  type: string;
  /** What a download of the assignment fetches. */
  getPluginFiles?(
    assign: AddonModAssignAssignmentRecord,
    submission: AddonModAssignSubmissionRecord,
    plugin: AddonModAssignPluginData,
    siteId?: string,
  ): CoreWSFile[] | Promise<CoreWSFile[]>;
  getPluginName?(plugin: AddonModAssignPluginData): string | undefined;
  /** Fetches what it shows besides its files. */
  prefetch?(
    assign: AddonModAssignAssignmentRecord,
    submission: AddonModAssignSubmissionRecord,
    plugin: AddonModAssignPluginData,
    siteId?: string,
  ): void | Promise<void>;
}

/** What the registries of both kinds of plugins have in common. */
export abstract class AddonModAssignPluginDelegate<
  Handler extends AddonModAssignPluginHandler,
> extends CoreDelegate<Handler> {
  protected override handlerNameProperty = 'type';

  constructor(name: string) {
    super(name, inject(CoreLoggerProvider), inject(CoreSitesProvider), inject(CoreEventsProvider));
  }

  async getPluginFiles(
    assign: AddonModAssignAssignmentRecord,
    submission: AddonModAssignSubmissionRecord,
    plugin: AddonModAssignPluginData,
    siteId?: string,
  ): Promise<CoreWSFile[]> {
    await this.whenKnown();

    return this.executeFunctionOnEnabled(plugin.type, 'getPluginFiles', [
      assign,
      submission,
      plugin,
      siteId,
    ])!;
  }

  /** What the user knows it by. */
  getPluginName(plugin: AddonModAssignPluginData): string | undefined {
    return this.executeFunctionOnEnabled(plugin.type, 'getPluginName', [plugin]);
  }

  isPluginSupported(pluginType: string): boolean {
    return this.hasHandler(pluginType, true);
  }

  async prefetch(
    assign: AddonModAssignAssignmentRecord,
    submission: AddonModAssignSubmissionRecord,
    plugin: AddonModAssignPluginData,
    siteId?: string,
  ): Promise<void> {
    await this.whenKnown();
    await this.executeFunctionOnEnabled(plugin.type, 'prefetch', [assign, submission, plugin, siteId]);
  }

  protected async ask<Name extends keyof Handler & string>(
    type: string,
    name: Name,
    ...params: Parameters<Extract<Handler[Name], (...args: any[]) => unknown>>
  ): Promise<any> {
    await this.whenKnown();

    return this.executeFunctionOnEnabled(type, name, params);
  }

  /** A submission may be open sooner than what knows its plugins. */
  private async whenKnown(): Promise<void> {
    if (this.sitesProvider.getCurrentSiteId()) {
      await this.handlersInitPromise;
    }
  }
}
