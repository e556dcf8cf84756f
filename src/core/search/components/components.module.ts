import { CoreSearchBoxComponent } from './search-box/search-box';

/** What the pages of site plugins can use for a search. */
export const CoreSearchComponentsModule = [CoreSearchBoxComponent];
