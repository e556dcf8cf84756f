import { inject } from '@angular/core';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreLoadedPage } from '@providers/navigator/page-loader';
import { loadPage } from './pages';

/** Loads pages, and says so when one can't be had: while offline, a browser may miss the file of a page never opened. */
export function createPageLoader(): (name: string) => Promise<CoreLoadedPage> {
  const domUtils = inject(CoreDomUtilsProvider);

  return async name => {
    try {
      return await loadPage(name);
    } catch (error) {
      void domUtils.showErrorModal('core.errorloadingcontent', true);
      throw error;
    }
  };
}
