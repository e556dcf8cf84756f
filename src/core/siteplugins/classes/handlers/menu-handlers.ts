import type {
  AddonMessageOutputHandler,
  AddonMessageOutputHandlerData,
} from '@addon/messageoutput/providers/delegate';
import type { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';
import type { CoreSettingsHandler, CoreSettingsHandlerData } from '@core/settings/providers/delegate';
import type { CorePageParams } from '@providers/navigator';
import type {
  CoreSitePluginsHandlerSchema,
  CoreSitePluginsInitResult,
  CoreSitePluginsPluginRecord,
} from '../../types';
import { CoreSitePluginsBaseHandler } from './base-handler';

const PLUGIN_PAGE = 'CoreSitePluginsPluginPage';
/** If there is little space, only the icon of an entry is visible. */
const DEFAULT_ICON = 'extension-puzzle';

/** A menu entry that opens a plugin's page. */
abstract class EntryHandler extends CoreSitePluginsBaseHandler {
  readonly priority: number;

  /** @param title Translation key. */
  constructor(
    name: string,
    readonly title: string,
    readonly plugin: CoreSitePluginsPluginRecord,
    readonly handlerSchema: CoreSitePluginsHandlerSchema,
    readonly initResult: CoreSitePluginsInitResult,
  ) {
    super(name);
    this.priority = handlerSchema.priority ?? 0;
  }

  protected get icon(): string {
    return this.handlerSchema.displaydata?.icon || DEFAULT_ICON;
  }

  protected get pageParams(): CorePageParams {
    const { title, plugin, handlerSchema, initResult } = this;

    return { title, component: plugin.component, method: handlerSchema.method, args: {}, initResult };
  }
}

/** Adds a plugin's page to the main menu. */
export class CoreSitePluginsMainMenuHandler extends EntryHandler implements CoreMainMenuHandler {
  getDisplayData(): CoreMainMenuHandlerData {
    return {
      title: this.title,
      icon: this.icon,
      class: this.handlerSchema.displaydata?.class,
      page: PLUGIN_PAGE,
      pageParams: this.pageParams,
    };
  }
}

/** Adds a plugin's page to the preferences of its site. */
export class CoreSitePluginsSettingsHandler extends EntryHandler implements CoreSettingsHandler {
  getDisplayData(): CoreSettingsHandlerData {
    return {
      title: this.title,
      icon: this.icon,
      class: this.handlerSchema.displaydata?.class,
      page: PLUGIN_PAGE,
      params: this.pageParams,
    };
  }
}

/** Adds a plugin's page to the notification preferences, for a notification method of the plugin. */
export class CoreSitePluginsMessageOutputHandler extends EntryHandler implements AddonMessageOutputHandler {
  constructor(
    name: string,
    readonly processorName: string,
    title: string,
    plugin: CoreSitePluginsPluginRecord,
    handlerSchema: CoreSitePluginsHandlerSchema,
    initResult: CoreSitePluginsInitResult,
  ) {
    super(name, title, plugin, handlerSchema, initResult);
  }

  getDisplayData(): AddonMessageOutputHandlerData {
    return {
      priority: this.priority,
      label: this.title,
      icon: this.icon,
      page: PLUGIN_PAGE,
      pageParams: this.pageParams,
    };
  }
}
