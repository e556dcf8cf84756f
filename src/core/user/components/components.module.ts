import { CoreUserParticipantsComponent } from './participants/participants';
import { CoreUserProfileFieldComponent } from './profile-field/profile-field';
import { CoreUserTagAreaComponent } from './tag-area/tag-area';

// The compiler looks for the members of the list among the exports of this file.
export { CoreUserParticipantsComponent, CoreUserProfileFieldComponent, CoreUserTagAreaComponent };

/** What the pages of site plugins can use of people. */
export const CoreUserComponentsModule = [
  CoreUserParticipantsComponent,
  CoreUserProfileFieldComponent,
  CoreUserTagAreaComponent,
] as const;
