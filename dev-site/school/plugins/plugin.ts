import type { CoreBlockRecord } from '../../../src/core/block/site-functions';
import type { CoreUserCustomField } from '../../../src/core/user/site-functions';
import type { CoreWSFile } from '../../../src/providers/ws';
import type {
  CoreSitePluginsHandlerSchema,
  CoreSitePluginsRestriction,
} from '../../../src/core/siteplugins/site-functions';
import type { UserCallContext, UserFunctions } from '../../call';
import type { SchoolModule } from '../courses';

/** A plugin that extends the app. `Controls.plugins` says which ones the site has. */
export interface SchoolPlugin {
  component: string;
  addon: string;
  handlers: Record<string, CoreSitePluginsHandlerSchema>;
  /** Language code to text key to text. */
  lang?: Record<string, Record<string, string>>;
  /** A style sheet, which comes with the first handler. */
  styles?: string;
  /** By method. */
  contents?: Record<string, (args: Record<string, string>, context: UserCallContext) => SchoolPluginContent>;
  functions?: UserFunctions;
  /** Activities that the plugin adds to courses. */
  modules?: { course: number; section: number; module: SchoolModule }[];
  /** The course that has the plugin's format. */
  formatOf?: number;
  /** The contents of the plugin's block on the site's own page. */
  blockContents?: CoreBlockRecord['contents'];
  /** The profile field that the plugin adds, with the answer of every user. */
  profileField?: CoreUserCustomField;
}

export interface SchoolPluginContent {
  html?: string;
  javascript?: string;
  otherdata?: Record<string, unknown>;
  files?: CoreWSFile[];
  restrict?: CoreSitePluginsRestriction;
}
