import type { CoreDelegateHandler } from '@classes/delegate';

/** What the handlers have in common that the app makes of a plugin's definitions. */
export class CoreSitePluginsBaseHandler implements CoreDelegateHandler {
  /** @param name The plugin's add-on name and that of the definition: unique among all plugins. */
  constructor(readonly name: string) {}

  /** Sites switch off whole plugins before this, or single handlers through the registry. */
  isEnabled(): boolean {
    return true;
  }
}
