import { isWorse, pickResults } from '../classes/sco-values';
import { EXIT, START_TIME, STATUS, TOTAL_TIME } from '../constants';
import type {
  AddonModScormSnapshot,
  AddonModScormUserData,
  AddonModScormValue,
  AddonModScormValues,
} from '../records';

/** The elements that change when an attempt is only opened. */
const TRACES = [START_TIME, TOTAL_TIME, EXIT];

/**
 * Whether two records of an attempt are equal. Only elements with a dot in their name are compared, because others aren't
 * tracked. A SCO without tracked elements counts like a missing one.
 */
export function snapshotEquals(snapshot: AddonModScormSnapshot, userData: AddonModScormSnapshot): boolean {
  const isIn = (one: AddonModScormSnapshot, other: AddonModScormSnapshot): boolean =>
    Object.entries(one).every(([scoId, { userdata = {} }]) =>
      Object.entries(userdata).every(
        ([element, value]) => !element.includes('.') || other[Number(scoId)]?.userdata?.[element] === value,
      ),
    );

  return isIn(userData, snapshot) && isIn(snapshot, userData);
}

/**
 * Whether nobody else has changed an attempt on the site. What this device has sent may be there or not, and elements that
 * change when it is only opened don't count.
 *
 * @param work Has the ids of the SCOs to compare; the others may have changed. All SCOs if absent.
 * @param unsent What the device hasn't sent yet. The site may have the same values already, or a lower status.
 */
export function isUntouched(
  snapshot: AddonModScormSnapshot,
  userData: AddonModScormUserData,
  work?: object,
  unsent: Record<number, AddonModScormValues> = {},
): boolean {
  const expected: AddonModScormSnapshot = {};
  for (const id of Object.keys({ ...snapshot, ...userData }).map(Number)) {
    const { userdata = {}, sent = {} } = snapshot[id] ?? {};
    const own = unsent[id] ?? {};
    const arrived = Object.entries(userData[id]?.userdata ?? {}).filter(
      ([element, value]) =>
        (work && !(id in work)) ||
        TRACES.includes(element) ||
        has(sent, element, value) ||
        has(own, element, value) ||
        (element === STATUS && isWorse(element, value, own)),
    );
    expected[id] = { userdata: { ...userdata, ...Object.fromEntries(arrived) } };
  }

  return snapshotEquals(expected, userData);
}

/**
 * Leaves out the SCOs that were only opened. Their values either change when a SCO is opened, or are on the site already.
 * Some packages also report a lower status when they are closed.
 *
 * @param userData What the site has of the attempt by now.
 * @param snapshot What it had before.
 */
export function leaveOutLooks(
  values: Record<number, AddonModScormValues>,
  userData: AddonModScormSnapshot,
  snapshot: AddonModScormSnapshot,
): Record<number, AddonModScormValues> {
  const isLook = (id: number, sco: AddonModScormValues): boolean => {
    const [current = {}, before = {}] = [userData, snapshot].map(data => data[id]?.userdata);

    return Object.entries(sco).every(
      ([element, value]) =>
        TRACES.includes(element) ||
        has(current, element, value) ||
        has(before, element, value) ||
        (element === STATUS && isWorse(element, value, current)),
    );
  };

  return Object.fromEntries(Object.entries(values).filter(([id, sco]) => !isLook(Number(id), sco)));
}

/** Whether the status or score on this device differs from the site's. If not, only the position in the package does. */
export function hasOwnResult(
  values: Record<number, AddonModScormValues>,
  userData: AddonModScormSnapshot,
  snapshot: AddonModScormSnapshot,
): boolean {
  const results = Object.entries(values).map(([id, sco]) => [id, pickResults(sco)]);

  return Object.keys(leaveOutLooks(Object.fromEntries(results), userData, snapshot)).length > 0;
}

/** Whether an element has this value. Packages write numbers, while those from the site are converted to texts. */
function has(values: AddonModScormValues, element: string, value: AddonModScormValue | null): boolean {
  return element in values && String(values[element] ?? '') === String(value ?? '');
}
