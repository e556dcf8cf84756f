import { CoreH5PPlayerComponent } from './h5p-player/h5p-player';

/** The player, for pages of site plugins. */
export const CoreH5PComponentsModule = [CoreH5PPlayerComponent];
