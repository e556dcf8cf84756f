import type { CoreUserPreferenceChange } from '@core/user/providers/user';
import {
  AddonMessagesPreferences,
  AddonMessagesPreferencesProcessor,
  AddonMessagesProvider,
} from '../../providers/messages';

/** When a switch counts: while its user is on the site, while not, or always. */
export type State = '' | 'loggedin' | 'loggedoff';

/** What the page shows of the ways in which the user hears of messages. */
export interface Preferences {
  disableall: boolean;
  notifications: Notification[];
}

export interface Notification {
  displayname: string;
  preferencekey: string;
  processors: Processor[];
  /** The switches of which states are just being saved. */
  updating: Partial<Record<State, boolean>>;
}

interface Processor extends Pick<
  AddonMessagesPreferencesProcessor,
  'displayname' | 'locked' | 'lockedmessage' | 'name'
> {
  isOn: Record<State, boolean>;
}

/** @param isReduced Whether only the notification about messages between users counts, with one switch for all states. */
export function toPreferences(
  { disableall, components }: AddonMessagesPreferences,
  isReduced: boolean,
): Preferences {
  return {
    disableall: !!disableall,
    notifications: components
      .flatMap(({ notifications }) => notifications)
      .filter(
        ({ preferencekey }) =>
          !isReduced || preferencekey === AddonMessagesProvider.NOTIFICATION_PREFERENCES_KEY,
      )
      .map(({ displayname, preferencekey, processors }) => ({
        displayname,
        preferencekey,
        processors: processors.map(({ loggedin, loggedoff, ...processor }) => ({
          ...processor,
          isOn: {
            '': loggedin.checked || loggedoff.checked,
            loggedin: loggedin.checked,
            loggedoff: loggedoff.checked,
          },
        })),
        updating: {},
      })),
  };
}

/** How a site remembers the switches of a notification: each state has the names of those that are on. */
export function getChanges(
  { preferencekey, processors }: Notification,
  state: State,
): CoreUserPreferenceChange[] {
  const names = processors.filter(({ isOn }) => isOn[state]).map(({ name }) => name);
  const value = names.join(',') || 'none';

  return (state ? [state] : ['loggedin', 'loggedoff']).map(one => ({
    type: `${preferencekey}_${one}`,
    value,
  }));
}
