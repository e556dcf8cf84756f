import type {
  AddonMessagesPreferencesNotification,
  AddonMessagesPreferencesProcessor,
} from '@addon/messages/site-functions';
import type { CoreUserPreferenceChange } from '@core/user/providers/user';

/** When a switch counts: while its user is on the site, while not, or always. */
export type AddonMessageOutputState = '' | 'loggedin' | 'loggedoff';

/** One kind of thing that people can hear of, with the ways in which they do. */
export interface AddonMessageOutputNotification {
  displayname: string;
  preferencekey: string;
  processors: AddonMessageOutputSwitches[];
  /** The switches of which states are just being saved. The site keeps those of all ways together. */
  updating: Partial<Record<AddonMessageOutputState, boolean>>;
}

/** One of these ways. */
export interface AddonMessageOutputSwitches extends Pick<
  AddonMessagesPreferencesProcessor,
  'displayname' | 'locked' | 'lockedmessage' | 'name'
> {
  isOn: Record<AddonMessageOutputState, boolean>;
}

export function toNotification({
  displayname,
  preferencekey,
  processors,
}: AddonMessagesPreferencesNotification): AddonMessageOutputNotification {
  return {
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
  };
}

/** How a site remembers the switches of a notification: each state has the names of those that are on. */
export function getChanges(
  { preferencekey, processors }: AddonMessageOutputNotification,
  state: AddonMessageOutputState,
): CoreUserPreferenceChange[] {
  const names = processors.filter(({ isOn }) => isOn[state]).map(({ name }) => name);
  const value = names.join(',') || 'none';

  return (state ? [state] : ['loggedin', 'loggedoff']).map(one => ({
    type: `${preferencekey}_${one}`,
    value,
  }));
}
