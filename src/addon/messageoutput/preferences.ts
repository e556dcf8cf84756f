import type {
  AddonMessagesPreferencesNotification,
  AddonMessagesPreferencesProcessor,
} from '@addon/messages/site-functions';
import type { CoreUserPreferenceChange } from '@core/user/providers/user';

/** When a switch applies: while the user is logged in to the site, while not, or always (empty). */
export type AddonMessageOutputState = '' | 'loggedin' | 'loggedoff';

/** A type of notification, with the ways to deliver it. */
export interface AddonMessageOutputNotification {
  displayname: string;
  preferencekey: string;
  /** For each state, the end of the name of the preference. The beginning is `preferencekey`. */
  stateNames: Record<(typeof STATES)[number], string>;
  processors: AddonMessageOutputSwitches[];
  /** The states whose switches are being saved. A preference contains the switches of all ways. */
  updating: Partial<Record<AddonMessageOutputState, boolean>>;
}

/** One way to deliver a notification, with its switches. */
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
 * Returns the preferences to save: for each state, the names of the ways that are switched on.
 *
 * @param state The state of the changed switch. The switches of other ways stay the same.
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

/** Whether the user has changed the switch for all states. */
function isTouched(isOn: AddonMessageOutputSwitches['isOn']): boolean {
  return isOn[''] !== (isOn.loggedin || isOn.loggedoff);
}
