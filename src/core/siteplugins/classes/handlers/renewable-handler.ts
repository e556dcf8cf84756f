import { CorePromiseDefer, promiseDefer } from '@providers/utils/async';
import type { CoreSitePluginsInitResult } from '../../types';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** A handler whose `init` result depends on the user's courses, and is requested again when they change. */
export abstract class CoreSitePluginsRenewableHandler extends CoreSitePluginsBaseHandler {
  /** Only set while the `init` result is being requested again. */
  updatingDefer?: CorePromiseDefer;

  constructor(
    name: string,
    public initResult: CoreSitePluginsInitResult,
  ) {
    super(name);
  }

  /** Callers that are already waiting keep their promise. */
  updatingInit(): void {
    this.updatingDefer ??= promiseDefer();
  }

  setInitResult(result: CoreSitePluginsInitResult): void {
    this.initResult = result;
    this.updatingDefer?.resolve();
    this.updatingDefer = undefined;
  }
}
