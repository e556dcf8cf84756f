import type { AddonMessagesPreferencesNotification } from '../../src/addon/messages/site-functions';
import type { UserCallContext } from '../call';
import { getPreference } from './people';

/** How a user hears of one kind of thing. */
export function describePreference(
  key: string,
  displayname: string,
  /** The ways of hearing of it: what the user reads, by name. */
  processors: Record<string, string>,
  /** Those that the administrator has decided about. */
  locked: string[],
  { state, user }: UserCallContext,
): AddonMessagesPreferencesNotification {
  const describeState = (name: 'loggedin' | 'loggedoff', processor: string) => ({
    name,
    displayname: name === 'loggedin' ? 'Online' : 'Offline',
    // The site stores the names of those that are on.
    checked: (getPreference(state, user.id, `${key}_${name}`) ?? 'popup,airnotifier')
      .split(',')
      .includes(processor),
  });

  return {
    displayname,
    preferencekey: key,
    processors: Object.entries(processors).map(([name, label]) => ({
      displayname: label,
      name,
      locked: locked.includes(name),
      lockedmessage: 'Locked by the administrator',
      userconfigured: 1,
      loggedin: describeState('loggedin', name),
      loggedoff: describeState('loggedoff', name),
    })),
  };
}
