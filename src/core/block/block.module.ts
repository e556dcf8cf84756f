import { CoreBlockDelegate } from './providers/delegate';

export const CORE_BLOCK_PROVIDERS = { CoreBlockDelegate };
