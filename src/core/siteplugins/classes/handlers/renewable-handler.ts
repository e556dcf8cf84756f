import { CorePromiseDefer, promiseDefer } from '@providers/utils/async';
import type { CoreSitePluginsInitResult } from '../../types';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** A handler whose init result depends on the courses of the user, and is asked anew when they change. */
export abstract class CoreSitePluginsRenewableHandler extends CoreSitePluginsBaseHandler {
  /** Exists while the init result is being asked anew. */
  updatingDefer?: CorePromiseDefer;

  constructor(
    name: string,
    public initResult: CoreSitePluginsInitResult,
  ) {
    super(name);
  }

  /** Callers that wait already keep their promise. */
  updatingInit(): void {
    this.updatingDefer ??= promiseDefer();
  }

  setInitResult(result: CoreSitePluginsInitResult): void {
    this.initResult = result;
    this.updatingDefer?.resolve();
    this.updatingDefer = undefined;
  }
}
