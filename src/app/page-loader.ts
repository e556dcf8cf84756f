import { inject } from '@angular/core';
import { CoreLoadPage } from '@providers/navigator/page-loader';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { loadPage } from './pages';

/**
 * Loads pages, and says so when one can't be had: while offline, a browser may miss the file of a page never opened. Nothing
 * is said once its account was left, or nobody waits for it any more.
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
