import type {
  CoreSitePluginsContentAnswer,
  CoreSitePluginsHandlerSchema,
  CoreSitePluginsPluginData,
} from './site-functions';

export type {
  CoreSitePluginsDisplayData,
  CoreSitePluginsFlag,
  CoreSitePluginsHandlerSchema,
  CoreSitePluginsRegistry,
  CoreSitePluginsRestriction,
  CoreSitePluginsStyleSheet,
  CoreSitePluginsTemplate,
} from './site-functions';

/** A plugin of the current site. */
export interface CoreSitePluginsPluginRecord extends CoreSitePluginsPluginData {
  /** Definitions by handler name. Null if the site's data can't be parsed. */
  parsedHandlers?: Record<string, CoreSitePluginsHandlerSchema> | null;
  /** For each language code, the texts by key. */
  parsedLang?: Record<string, Record<string, string>>;
}

/** Values by name, as plugins receive and send them. */
export type CoreSitePluginsData = Record<string, any>;

/** The parts of a plugin's content. */
export interface CoreSitePluginsContentResult extends Omit<CoreSitePluginsContentAnswer, 'otherdata'> {
  otherdata: CoreSitePluginsData;
}

/** The result of a handler's `init`. Empty if the handler has none. */
export interface CoreSitePluginsInitResult extends Partial<CoreSitePluginsContentResult> {
  /** The return value of that content's script. */
  scriptResult?: unknown;
}

/** A registered handler of a plugin. */
export interface CoreSitePluginsHandlerEntry {
  plugin: CoreSitePluginsPluginRecord;
  handlerSchema: CoreSitePluginsHandlerSchema;
  initResult: CoreSitePluginsInitResult;
}

/** The parameters of a page with a plugin's content. */
export interface CoreSitePluginsPluginPageParams {
  /** If it is a translation key, the translation is shown. */
  title?: string;
  component?: string;
  method?: string;
  args?: CoreSitePluginsData;
  initResult?: CoreSitePluginsInitResult;
  /** Data for the template and its script, from the code that opens the page. */
  jsData?: CoreSitePluginsData;
  preSets?: import('@classes/site/presets').CoreSiteRequestPreSets;
}
