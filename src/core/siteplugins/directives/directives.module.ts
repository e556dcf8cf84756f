import { CoreSitePluginsCallWSDirective } from './call-ws';
import { CoreSitePluginsCallWSNewContentDirective } from './call-ws-new-content';
import { CoreSitePluginsCallWSOnLoadDirective } from './call-ws-on-load';
import { CoreSitePluginsNewContentDirective } from './new-content';

/** What the elements of plugins' templates can do without a script. */
export const CoreSitePluginsDirectivesModule = [
  CoreSitePluginsCallWSDirective,
  CoreSitePluginsCallWSNewContentDirective,
  CoreSitePluginsCallWSOnLoadDirective,
  CoreSitePluginsNewContentDirective,
];
