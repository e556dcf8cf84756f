import type { CoreWSFile, CoreWSWarning } from '@providers/ws';

// The functions of a site that bring its plugins, with their parameters and answers. The shape of the list, of a
// plugin's texts and style sheets, and the place of `restrict` are this app's choice; sites follow it.

/** Lists the plugins that extend the app. It takes nothing. */
export const GET_SITE_PLUGINS = 'tool_mobile_get_site_plugins';
/** Gives one content of a plugin: templates, a script, data. */
export const GET_PLUGIN_CONTENT = 'tool_mobile_get_content';

export interface CoreSitePluginsListAnswer {
  plugins: CoreSitePluginsPluginData[];
  warnings?: CoreWSWarning[];
}

/** A plugin as its site describes it. */
export interface CoreSitePluginsPluginData {
  /** Type and name of the plugin on the site, such as "mod_poll". */
  component: string;
  /** Heads the names of the plugin's handlers and the keys of its texts. */
  addon: string;
  /** JSON: handler name to `CoreSitePluginsHandlerSchema`. */
  handlers?: string;
  /** JSON: language code to text key to text. Placeholders are written as sites write them: "{$a->name}". */
  lang?: string;
}

/** The registries that a handler can extend, each by the name of its class in the app. */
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

/** Yes or no, as sites write it: read it with `isTrueOrOne`, `isFalseOrZero` or as any value that counts as true. */
export type CoreSitePluginsFlag = boolean | number | string | null;

/** What a plugin declares for one place of the app. */
export interface CoreSitePluginsHandlerSchema {
  /** What the handler extends. A handler without it, or with an unknown one, isn't registered. */
  registry?: CoreSitePluginsRegistry;
  /** The content that the handler shows. */
  method?: string;
  /** The content that is fetched once, when the handler is loaded. */
  init?: string;
  displaydata?: CoreSitePluginsDisplayData;
  stylesheet?: CoreSitePluginsStyleSheet;
  /** The component that the handler serves, when it isn't the plugin's own. */
  orvanecomponent?: string;
  /**
   * What is fetched for offline use: functions of the site, each with the names of its parameters, and contents of the
   * plugin.
   */
  offlinefunctions?: Record<string, string[]>;
  /** Whether only courses that the user is enrolled in have the handler. Absent: yes. */
  restricttoenrolledcourses?: CoreSitePluginsFlag;
  /** Whether only the user's own profile has the handler. */
  restricttocurrentuser?: CoreSitePluginsFlag;
  priority?: number;
  /** Whether a course has the handler in its menu instead of among its tabs. */
  ismenuhandler?: CoreSitePluginsFlag;
  /** Of an entry in a profile: "communication", else it opens a page. */
  type?: string;
  /** Whether a module's contents are loaded before it is downloaded. */
  isresource?: CoreSitePluginsFlag;
  /** Regular expression of the changes that make a downloaded module old. */
  updatesnames?: string;

  // What the menu of a module's page has. Absent: yes.
  displayopeninbrowser?: CoreSitePluginsFlag;
  displaydescription?: CoreSitePluginsFlag;
  displayrefresh?: CoreSitePluginsFlag;
  displayprefetch?: CoreSitePluginsFlag;
  displaysize?: CoreSitePluginsFlag;

  // What a course format allows. Absent: yes.
  canviewallsections?: boolean;
  displayenabledownload?: boolean;
  displaysectionselector?: boolean;
}

/** How the entry of a handler looks. */
export interface CoreSitePluginsDisplayData {
  /** Key of one of the plugin's texts. */
  title?: string;
  icon?: string;
  class?: string;
  /** Of a block: "title" or "prerendered"; else the content stands in place. */
  type?: string;
}

export interface CoreSitePluginsStyleSheet {
  url: string;
  /** Rises when the style sheet changes. */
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
  /** A value that is a record or a list comes as JSON. */
  otherdata?: { name: string; value: string }[];
  files?: CoreWSFile[];
  restrict?: CoreSitePluginsRestriction | null;
}

export interface CoreSitePluginsTemplate {
  id?: string;
  html: string;
}

/** Who gets a handler, and where. An absent list restricts nothing, an empty one everything. */
export interface CoreSitePluginsRestriction {
  users?: number[] | null;
  courses?: number[] | null;
}
