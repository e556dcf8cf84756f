import type { CoreWSFile, CoreWSWarning } from '@providers/ws';

// The site functions for plugins, with their parameters and answers. The format of the list, of a plugin's texts and
// style sheets, and the position of `restrict` were chosen for this app; sites follow it.

/** Lists the plugins that extend the app. It has no parameters. */
export const GET_SITE_PLUGINS = 'tool_mobile_get_site_plugins';
/** Returns one content of a plugin: templates, a script, data. */
export const GET_PLUGIN_CONTENT = 'tool_mobile_get_content';

export interface CoreSitePluginsListAnswer {
  plugins: CoreSitePluginsPluginData[];
  warnings?: CoreWSWarning[];
}

/** A plugin as described by its site. */
export interface CoreSitePluginsPluginData {
  /** Type and name of the plugin on the site, such as "mod_poll". */
  component: string;
  /** Prefix of the names of the plugin's handlers and the keys of its texts. */
  addon: string;
  /** JSON: an object with a `CoreSitePluginsHandlerSchema` for each handler name. */
  handlers?: string;
  /** JSON: an object with the texts by key for each language code. Placeholders have the site's format: "{$a->name}". */
  lang?: string;
}

/** The delegates that a plugin can extend, by the names of their classes in the app. */
export type CoreSitePluginsRegistry =
  | 'CoreCourseModuleDelegate'
  | 'CoreCourseFormatDelegate'
  | 'CoreCourseOptionsDelegate'
  | 'CoreBlockDelegate'
  | 'CoreUserDelegate'
  | 'CoreUserProfileFieldDelegate'
  | 'CoreMainMenuDelegate'
  | 'CoreSettingsDelegate'
  | 'AddonMessageOutputDelegate'
  | 'CoreQuestionDelegate'
  | 'CoreQuestionBehaviourDelegate'
  | 'AddonModQuizAccessRuleDelegate'
  | 'AddonModAssignSubmissionDelegate'
  | 'AddonModAssignFeedbackDelegate'
  | 'AddonWorkshopAssessmentStrategyDelegate';

/** A boolean in the site's formats: read it with `isTrueOrOne`, `isFalseOrZero` or as a truthy value. */
export type CoreSitePluginsFlag = boolean | number | string | null;

/** The definition of a plugin's handler for one part of the app. */
export interface CoreSitePluginsHandlerSchema {
  /** The delegate that the handler extends. If it is missing or unknown, the handler isn't registered. */
  registry?: CoreSitePluginsRegistry;
  /** The function that returns the handler's content. */
  method?: string;
  /** The function that is called once, when the handler is loaded. */
  init?: string;
  displaydata?: CoreSitePluginsDisplayData;
  stylesheet?: CoreSitePluginsStyleSheet;
  /** The component that the handler supports, if it isn't the plugin's own. */
  orvanecomponent?: string;
  /**
   * Functions to call for offline use, each with the names of its parameters: functions of the site, and contents of the
   * plugin.
   */
  offlinefunctions?: Record<string, string[]>;
  /** Whether the handler is only used for courses in which the user is enrolled. Default: yes. */
  restricttoenrolledcourses?: CoreSitePluginsFlag;
  /** Whether the handler is only used for the user's own profile. */
  restricttocurrentuser?: CoreSitePluginsFlag;
  priority?: number;
  /** Whether the handler is in the course's menu instead of a tab. */
  ismenuhandler?: CoreSitePluginsFlag;
  /** For an entry in a profile: "communication", otherwise it opens a page. */
  type?: string;
  /** Whether a module's contents must be loaded before it is downloaded. */
  isresource?: CoreSitePluginsFlag;
  /** Regular expression for the updates that make a downloaded module outdated. */
  updatesnames?: string;

  // Which entries are shown in the menu of a module's page. Default: yes.
  displayopeninbrowser?: CoreSitePluginsFlag;
  displaydescription?: CoreSitePluginsFlag;
  displayrefresh?: CoreSitePluginsFlag;
  displayprefetch?: CoreSitePluginsFlag;
  displaysize?: CoreSitePluginsFlag;

  // Options of a course format. Default: yes.
  canviewallsections?: boolean;
  displayenabledownload?: boolean;
  displaysectionselector?: boolean;
}

/** The display data of a handler's entry. */
export interface CoreSitePluginsDisplayData {
  /** Key of one of the plugin's texts. */
  title?: string;
  icon?: string;
  class?: string;
  /** For a block: "title" or "prerendered"; otherwise the content is shown directly. */
  type?: string;
}

export interface CoreSitePluginsStyleSheet {
  url: string;
  /** Increases when the style sheet changes. */
  version?: number;
}

export interface CoreSitePluginsContentParams {
  component: string;
  method: string;
  args: { name: string; value: any }[];
}

export interface CoreSitePluginsContentAnswer {
  templates: CoreSitePluginsTemplate[];
  javascript?: string;
  /** Objects and arrays are sent as JSON. */
  otherdata?: { name: string; value: string }[];
  files?: CoreWSFile[];
  restrict?: CoreSitePluginsRestriction | null;
}

export interface CoreSitePluginsTemplate {
  id?: string;
  html: string;
}

/** The users and courses for which a handler is enabled. A missing list restricts nothing, an empty one everything. */
export interface CoreSitePluginsRestriction {
  users?: number[] | null;
  courses?: number[] | null;
}
