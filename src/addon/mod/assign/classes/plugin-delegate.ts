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

/** The common part of the handlers for submission and feedback plugins. */
export interface AddonModAssignPluginHandler extends CoreDelegateHandler {
  /** The type, such as "onlinetext" or "comments". This is the handler's key. */
  type: string;
  /** The files to download with the assignment. */
  getPluginFiles?(
    assign: AddonModAssignAssignmentRecord,
    submission: AddonModAssignSubmissionRecord,
    plugin: AddonModAssignPluginData,
    siteId?: string,
  ): CoreWSFile[] | Promise<CoreWSFile[]>;
  getPluginName?(plugin: AddonModAssignPluginData): string | undefined;
  /** Downloads further data that the plugin shows. */
  prefetch?(
    assign: AddonModAssignAssignmentRecord,
    submission: AddonModAssignSubmissionRecord,
    plugin: AddonModAssignPluginData,
    siteId?: string,
  ): void | Promise<void>;
}

/** Base class of the delegates for both kinds of plugins. */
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

  /** The plugin's name for the user. */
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

  /** Resolves when the handlers are known: a submission may be opened earlier. */
  private async whenKnown(): Promise<void> {
    if (this.sitesProvider.getCurrentSiteId()) {
      await this.handlersInitPromise;
    }
  }
}
