import { CoreContentLinksDelegate } from './providers/delegate';
import { CoreContentLinksHelperProvider } from './providers/helper';

export const CORE_CONTENTLINKS_PROVIDERS = { CoreContentLinksDelegate, CoreContentLinksHelperProvider };
