import type { Injector } from '@angular/core';
import type { CoreBlockHandler, CoreBlockHandlerData } from '../providers/delegate';
import type { CoreBlockRecord } from '../site-functions';

/** Base class of most block handlers. */
export class CoreBlockBaseHandler implements CoreBlockHandler {
  name = 'CoreBlockBase';
  blockName = 'base';

  isEnabled(): boolean | Promise<boolean> {
    return true;
  }

  getDisplayData(
    _injector: Injector,
    _block: CoreBlockRecord,
    _contextLevel: string,
    _instanceId: number,
  ): CoreBlockHandlerData | undefined | Promise<CoreBlockHandlerData | undefined> {
    return undefined;
  }
}
