import { CoreSitePluginsCallWSDirective } from './call-ws';
import { CoreSitePluginsCallWSNewContentDirective } from './call-ws-new-content';
import { CoreSitePluginsCallWSOnLoadDirective } from './call-ws-on-load';
import { CoreSitePluginsNewContentDirective } from './new-content';

/** The directives for plugins' templates, which need no script. */
export const CoreSitePluginsDirectivesModule = [
  CoreSitePluginsCallWSDirective,
  CoreSitePluginsCallWSNewContentDirective,
  CoreSitePluginsCallWSOnLoadDirective,
  CoreSitePluginsNewContentDirective,
];
