import type { AddonMessagesPreferencesNotification } from '../../src/addon/messages/site-functions';
import type { UserCallContext } from '../call';
import { getPreference } from './people';

/** Describes how a user is notified of one kind of event. */
export function describePreference(
  key: string,
  displayname: string,
  /** The names of the ways to send notifications, by their keys. */
  processors: Record<string, string>,
  /** The keys of those that the administrator has fixed. */
  locked: string[],
  { state, user }: UserCallContext,
): AddonMessagesPreferencesNotification {
  const describeState = (name: 'loggedin' | 'loggedoff', processor: string) => ({
    name,
    displayname: name === 'loggedin' ? 'Online' : 'Offline',
    // The site stores the enabled ones as a list of names.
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
