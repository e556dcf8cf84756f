import {
  AddonModScormAccessInfo,
  AddonModScormAttemptCountAnswer,
  AddonModScormAttemptCountParams,
  AddonModScormDataEntry,
  AddonModScormParams,
  AddonModScormRecord,
  AddonModScormScoRecord,
  AddonModScormScosAnswer,
  AddonModScormScosParams,
  AddonModScormTracksParams,
  AddonModScormUserDataAnswer,
  AddonModScormUserDataParams,
  GET_ACCESS_INFORMATION,
  GET_ATTEMPT_COUNT,
  GET_SCORMS,
  GET_SCOS,
  GET_USER_DATA,
  LAUNCH_SCO,
  SAVE_TRACKS,
  VIEW_SCORM,
} from '../../src/addon/mod/scorm/site-functions';
import { Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import type { SchoolModule } from '../school/courses';
import { SchoolScorm, makeScorm } from '../school/scorms';
import { SiteState, featureState } from '../state';
import { findActivity, list, view } from './activities';
import { completeModule } from './completion';
import { setGrade } from './grades';
import { fullName } from './site';
import { noteUpdate } from './updates';

/** The tracked values of one SCO, by the names of the elements. */
type Tracks = Map<string, string>;

/**
 * The attempts of each user at each package, by "user:module:revision", since those at a replaced package are deleted.
 * Each attempt has the tracked values by the ids of the SCOs.
 */
const getAttempts = featureState(() => new Map<string, Map<number, Tracks>[]>());

const STATUS = 'cmi.core.lesson_status';
const SCORE = 'cmi.core.score.raw';

export const SCORM_FUNCTIONS: UserFunctions = {
  [GET_SCORMS]: (params: { courseids: string[] }, context: UserCallContext) =>
    list<AddonModScormRecord, 'scorms'>('scorm', module => describeScorm(module, context))(params, context),
  [VIEW_SCORM]: view('scorm'),
  [LAUNCH_SCO]: view('scorm'),
  [GET_ACCESS_INFORMATION]: (_params: Sent<AddonModScormParams>): AddonModScormAccessInfo => ({
    canviewscores: true,
  }),
  [GET_ATTEMPT_COUNT]: (
    { scormid, ignoremissingcompletion }: Sent<AddonModScormAttemptCountParams>,
    context: UserCallContext,
  ): AddonModScormAttemptCountAnswer => {
    const attempts = findAttempts(findActivity(context.state, 'scorm', scormid), context);
    const isCounted = (attempt: Map<number, Tracks>): boolean =>
      !Number(ignoremissingcompletion) || [...attempt.values()].some(sco => sco.has(SCORE) || isDone(sco));

    return { attemptscount: attempts.filter(isCounted).length };
  },
  [GET_SCOS]: (
    { scormid, organization }: Sent<AddonModScormScosParams>,
    { state }: UserCallContext,
  ): AddonModScormScosAnswer => ({
    scos: getScorm(state, findActivity(state, 'scorm', scormid)).scos.filter(
      sco => !organization || [sco.organization, sco.identifier].includes(organization),
    ),
    warnings: [],
  }),
  [GET_USER_DATA]: (
    { scormid, attempt }: Sent<AddonModScormUserDataParams>,
    context: UserCallContext,
  ): AddonModScormUserDataAnswer => {
    const module = findActivity(context.state, 'scorm', scormid);
    const tracked = findAttempts(module, context)[Number(attempt) - 1];
    if (!tracked) {
      throw new Refusal('attemptnotfound', 'There is no such attempt.');
    }

    return {
      data: getScorm(context.state, module).scos.map(sco => {
        const tracks: Tracks = tracked.get(sco.id) ?? new Map<string, string>();

        return { scoid: sco.id, userdata: toEntries(tracks), defaultdata: getDefaults(sco, tracks, context) };
      }),
      warnings: [],
    };
  },
  [SAVE_TRACKS]: (
    { scoid, attempt, tracks }: Sent<AddonModScormTracksParams>,
    context: UserCallContext,
  ): { trackids: number[] } => {
    const { state, user } = context;
    const module = state
      .listModules('scorm')
      .find(module => getScorm(state, module).scos.some(({ id }) => id === Number(scoid)));
    const attempts = module && findAttempts(module, context);
    if (!attempts || Number(attempt) > attempts.length + 1) {
      throw new Refusal('invalidrecord', 'There is no such attempt.');
    }
    const tracked = (attempts[Number(attempt) - 1] ??= new Map<number, Tracks>());
    const sco: Tracks = tracked.get(Number(scoid)) ?? new Map<string, string>();
    tracked.set(Number(scoid), sco);
    Object.values(tracks).forEach(({ element, value }) => sco.set(element, value));
    if (sco.has(SCORE)) {
      setGrade(state, user.id, module.cmid, Number(sco.get(SCORE)) / 10);
    }
    if (isDone(sco)) {
      completeModule(state, user.id, module.cmid);
    }
    noteUpdate(state, module.cmid, 'tracks');

    return { trackids: Object.keys(tracks).map(() => state.newId()) };
  },
};

function describeScorm(
  module: SchoolModule,
  { state, root }: UserCallContext,
): Omit<AddonModScormRecord, 'id' | 'name' | 'course' | 'coursemodule'> {
  const { file, settings } = getScorm(state, module);
  const { fileurl, filesize } = state.files.describe(`/${module.cmid}/mod_scorm/package/0/${file}`, root);

  return {
    version: 'SCORM_1.2',
    reference: file,
    packageurl: fileurl,
    packagesize: filesize,
    packagehash: `${file} ${state.files.revision}`,
    protectpackagedownloads: false,
    timeopen: 0,
    timeclose: 0,
    maxattempt: 0,
    grademethod: 1,
    whatgrade: 0,
    maxgrade: 100,
    forcenewattempt: 0,
    hidebrowse: 0,
    displayattemptstatus: 1,
    displaycoursestructure: 0,
    hidetoc: 0,
    popup: 0,
    auto: 0,
    autocommit: false,
    ...settings,
  };
}

function getScorm(state: SiteState, { cmid }: SchoolModule): SchoolScorm {
  return makeScorm(cmid, state.files.revision);
}

function findAttempts({ cmid }: SchoolModule, { state, user }: UserCallContext): Map<number, Tracks>[] {
  const key = `${user.id}:${cmid}:${state.files.revision}`;
  const attempts = getAttempts(state).get(key) ?? [];
  getAttempts(state).set(key, attempts);

  return attempts;
}

function isDone(sco: Tracks): boolean {
  return ['completed', 'passed'].includes(sco.get(STATUS) ?? '');
}

/** Returns numbers as such, as some sites do. */
function toEntries(tracks: Tracks): AddonModScormDataEntry[] {
  return Array.from(tracks, ([element, value]) => ({
    element,
    value: String(Number(value)) === value ? Number(value) : value,
  }));
}

/** The values of the elements when the SCO is launched. */
function getDefaults(
  { extradata = [] }: AddonModScormScoRecord,
  tracks: Tracks,
  { user }: UserCallContext,
): AddonModScormDataEntry[] {
  const getExtra = (name: string): string => extradata.find(({ element }) => element === name)?.value ?? '';
  const tracked = [
    'cmi.core.lesson_location',
    STATUS,
    SCORE,
    'cmi.core.score.max',
    'cmi.core.score.min',
    'cmi.core.exit',
    'cmi.suspend_data',
    'cmi.comments',
    'cmi.student_preference.audio',
    'cmi.student_preference.language',
    'cmi.student_preference.speed',
    'cmi.student_preference.text',
  ];
  const isSuspended = tracks.get('cmi.core.exit') === 'suspend';

  return toEntries(
    new Map([
      ...tracked.map(element => [element, tracks.get(element) ?? ''] as const),
      ['cmi.core.student_id', user.username],
      ['cmi.core.student_name', fullName(user)],
      ['cmi.core.credit', 'credit'],
      ['cmi.core.lesson_mode', 'normal'],
      ['cmi.core.entry', isSuspended ? 'resume' : tracks.has(STATUS) ? '' : 'ab-initio'],
      ['cmi.core.total_time', tracks.get('cmi.core.total_time') ?? '00:00:00'],
      ['cmi.launch_data', getExtra('datafromlms')],
      ['cmi.student_data.mastery_score', getExtra('masteryscore')],
      ['cmi.student_data.max_time_allowed', getExtra('maxtimeallowed')],
      ['cmi.student_data.time_limit_action', getExtra('timelimitaction')],
    ]),
  );
}
