import type { CoreDelegateHandler } from '@classes/delegate';

/** Base class of the handlers that the app creates from a plugin's definitions. */
export class CoreSitePluginsBaseHandler implements CoreDelegateHandler {
  /** @param name The plugin's add-on name and the definition's name; unique among all plugins. */
  constructor(readonly name: string) {}

  /** Sites can disable whole plugins earlier, or single handlers through the delegate. */
  isEnabled(): boolean {
    return true;
  }
}
