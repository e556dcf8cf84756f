import { inject } from '@angular/core';
import { CoreNavStack } from '@providers/navigator';
import { CoreSplitViewComponent } from './split-view';

/**
 * Gives the stack on which a screen part opens pages: the one that it stands on or, beside a list, the one of the list,
 * so that the new page covers both.
 */
export function injectPageStack(): CoreNavStack | undefined {
  const splitView = inject(CoreSplitViewComponent, { optional: true });

  return splitView?.getMasterNav() ?? inject(CoreNavStack, { optional: true }) ?? undefined;
}
