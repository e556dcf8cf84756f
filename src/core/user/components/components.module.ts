import { CoreUserParticipantsComponent } from './participants/participants';
import { CoreUserProfileFieldComponent } from './profile-field/profile-field';
import { CoreUserTagAreaComponent } from './tag-area/tag-area';

// The compiler needs the members of the list as exports of this file.
export { CoreUserParticipantsComponent, CoreUserProfileFieldComponent, CoreUserTagAreaComponent };

/** Components for users that the pages of site plugins can use. */
export const CoreUserComponentsModule = [
  CoreUserParticipantsComponent,
  CoreUserProfileFieldComponent,
  CoreUserTagAreaComponent,
] as const;
