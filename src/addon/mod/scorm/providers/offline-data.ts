import type { CoreSiteInfo } from '@providers/site-functions';
import { EXIT, SCORE, STATUS } from '../constants';
import type { AddonModScormValue, AddonModScormValues } from '../records';
import type { AddonModScormScoRecord } from '../site-functions';
import { getExtraData } from './toc';

/** The elements that keep their values for the next session. */
const KEPT_ELEMENTS = [
  'cmi.core.lesson_location',
  STATUS,
  SCORE,
  'cmi.core.score.max',
  'cmi.core.score.min',
  EXIT,
  'cmi.suspend_data',
  'cmi.comments',
  'cmi.student_preference.audio',
  'cmi.student_preference.language',
  'cmi.student_preference.speed',
  'cmi.student_preference.text',
];

/** The elements with data from the manifest, and its name there. */
const MANIFEST_ELEMENTS = {
  'cmi.launch_data': 'datafromlms',
  'cmi.student_data.mastery_score': 'masteryscore',
  'cmi.student_data.max_time_allowed': 'maxtimeallowed',
  'cmi.student_data.time_limit_action': 'timelimitaction',
};

/** Returns a tracked value, or the default if there is none. */
export function scormIsset(
  userData: AddonModScormValues,
  element: string,
  emptyValue: AddonModScormValue = '',
): AddonModScormValue | null {
  return Object.hasOwn(userData, element) ? userData[element] : emptyValue;
}

/** Returns the initial values of a SCO, as a site would create them from its tracked values. */
export function makeDefaultData(
  sco: AddonModScormScoRecord,
  userData: AddonModScormValues,
  user?: CoreSiteInfo,
): AddonModScormValues {
  const kept = KEPT_ELEMENTS.map(element => [element, scormIsset(userData, element)]);
  const fromManifest = Object.entries(MANIFEST_ELEMENTS).map(([element, name]) => [
    element,
    getExtraData(sco, name) ?? '',
  ]);

  return {
    ...Object.fromEntries([...kept, ...fromManifest]),
    'cmi.core.student_id': user?.username ?? '',
    'cmi.core.student_name': user?.fullname ?? '',
    'cmi.core.credit': '',
    'cmi.core.lesson_mode': '',
    'cmi.core.entry': getEntry(userData),
    'cmi.core.total_time': scormIsset(userData, 'cmi.core.total_time', '00:00:00'),
  };
}

/** Returns the value of "entry": whether the user opens the SCO for the first time, resumes it, or starts again. */
function getEntry(userData: AddonModScormValues): string {
  if (!userData[STATUS]) {
    return 'ab-initio';
  }

  return userData[EXIT] === 'suspend' ? 'resume' : '';
}
