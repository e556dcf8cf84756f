import { CoreFilterDelegate } from './providers/delegate';
import { CoreFilterProvider } from './providers/filter';
import { CoreFilterHelperProvider } from './providers/helper';

export const CORE_FILTER_PROVIDERS = { CoreFilterProvider, CoreFilterDelegate, CoreFilterHelperProvider };
