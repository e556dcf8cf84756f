import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import type { CoreNavStack } from '@providers/navigator';
import type { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import type { CoreSitePluginsData, CoreSitePluginsPluginPageParams } from '../types';

/** The attributes of a template's element that opens another content. */
interface NewContent {
  component?: string;
  method?: string;
  args?: CoreSitePluginsData;
  title?: string;
  jsData?: CoreSitePluginsData | true;
  preSets?: CoreSiteRequestPreSets;
  samePage: boolean;
}

/** Shows a content instead of the current one or on a new page. Missing values are taken from the current content. */
export function openNewContent(
  { component, method, args, title, jsData, preSets, samePage }: NewContent,
  parent?: CoreSitePluginsPluginContentComponent,
  navCtrl?: CoreNavStack,
): void {
  const data = jsData === true ? parent?.data : jsData;
  if (samePage) {
    parent?.updateContent(args, component, method, data, preSets);

    return;
  }

  void navCtrl?.push('CoreSitePluginsPluginPage', {
    title: title || parent?.pageTitle,
    component: component || parent?.component,
    method: method || parent?.method,
    args,
    initResult: parent?.initResult,
    jsData: data,
    preSets,
  } satisfies CoreSitePluginsPluginPageParams);
}
