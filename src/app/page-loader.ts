import { inject } from '@angular/core';
import { CoreLoadPage } from '@providers/navigator/page-loader';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { loadPage } from './pages';

/**
 * Loads pages, and shows an error if that fails: offline, the browser may not have the script of a page that was never
 * opened. Shows nothing if the user has left the account or opened another page meanwhile.
 */
export function createPageLoader(): CoreLoadPage {
  const domUtils = inject(CoreDomUtilsProvider);
  const sites = inject(CoreSitesProvider);

  return async (name, isAwaited = () => true) => {
    const siteId = sites.getCurrentSiteId();
    try {
      return await loadPage(name);
    } catch (error) {
      if (sites.getCurrentSiteId() === siteId && isAwaited()) {
        void domUtils.showErrorModal('core.errorloadingcontent', true);
      }
      throw error;
    }
  };
}
