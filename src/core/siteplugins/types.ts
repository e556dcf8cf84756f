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
  /** Handler name to definition. Null: what the site sent can't be read. */
  parsedHandlers?: Record<string, CoreSitePluginsHandlerSchema> | null;
  /** Language code to text key to text. */
  parsedLang?: Record<string, Record<string, string>>;
}

/** Values by name, as plugins get and send them. */
export type CoreSitePluginsData = Record<string, any>;

/** What a content of a plugin consists of. */
export interface CoreSitePluginsContentResult extends Omit<CoreSitePluginsContentAnswer, 'otherdata'> {
  otherdata: CoreSitePluginsData;
}

/** What came of a handler's `init`. Nothing in it, when the handler has none. */
export interface CoreSitePluginsInitResult extends Partial<CoreSitePluginsContentResult> {
  /** What the script of that content gave back. */
  scriptResult?: unknown;
}

/** A registered handler of a plugin. */
export interface CoreSitePluginsHandlerEntry {
  plugin: CoreSitePluginsPluginRecord;
  handlerSchema: CoreSitePluginsHandlerSchema;
  initResult: CoreSitePluginsInitResult;
}

/** What the page of a plugin's content is opened with. */
export interface CoreSitePluginsPluginPageParams {
  /** Shown translated, when it is the key of a text. */
  title?: string;
  component?: string;
  method?: string;
  args?: CoreSitePluginsData;
  initResult?: CoreSitePluginsInitResult;
  /** What the creator wants the template and its script to see. */
  jsData?: CoreSitePluginsData;
  preSets?: import('@classes/site/presets').CoreSiteRequestPreSets;
}
