import { CoreH5PPlayerComponent } from './h5p-player/h5p-player';

/** What the pages of site plugins can use of interactive contents. */
export const CoreH5PComponentsModule = [CoreH5PPlayerComponent];
