import { inject } from '@angular/core';
import { CoreLoadPage } from '@providers/navigator/page-loader';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { loadPage } from './pages';

/**
 * Loads pages, and tells the user when that fails: while offline, a browser may lack the file of a page that was never opened.
 * It says nothing if the user has left the account, or opened another page.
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
