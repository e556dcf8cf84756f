import { CoreSearchBoxComponent } from './search-box/search-box';

/** The search box, for pages of site plugins. */
export const CoreSearchComponentsModule = [CoreSearchBoxComponent];
