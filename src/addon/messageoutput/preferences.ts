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
  /** What the preference is called for each state, after its key. */
  stateNames: Record<(typeof STATES)[number], string>;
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

const STATES = ['loggedin', 'loggedoff'] as const;

export function toNotification({
  displayname,
  preferencekey,
  processors,
}: AddonMessagesPreferencesNotification): AddonMessageOutputNotification {
  return {
    displayname,
    preferencekey,
    stateNames: {
      loggedin: processors[0]?.loggedin.name ?? 'loggedin',
      loggedoff: processors[0]?.loggedoff.name ?? 'loggedoff',
    },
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

/**
 * How a site remembers the switches of a notification: each state has the names of those that are on.
 *
 * @param state That of the switch that was touched. The other ways keep what they have.
 */
export function getChanges(
  { preferencekey, stateNames, processors }: AddonMessageOutputNotification,
  state: AddonMessageOutputState,
): CoreUserPreferenceChange[] {
  return (state ? [state] : STATES).map(one => {
    const names = processors
      .filter(({ isOn }) => (!state && isTouched(isOn) ? isOn[''] : isOn[one]))
      .map(({ name }) => name);

    return { type: `${preferencekey}_${stateNames[one]}`, value: names.join(',') || 'none' };
  });
}

/** Whether the switch for all states says something else than the site. */
function isTouched(isOn: AddonMessageOutputSwitches['isOn']): boolean {
  return isOn[''] !== (isOn.loggedin || isOn.loggedoff);
}
