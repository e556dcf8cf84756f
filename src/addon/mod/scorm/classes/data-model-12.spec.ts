import { Scorm12API } from 'scorm-again';
import type { CoreEventsProvider } from '@providers/events';
import type { AddonModScormUserData } from '../records';
import type { AddonModScormRecord } from '../site-functions';
import { AddonModScormApi, AddonModScormDataModel12, offerApi } from './data-model-12';

const DEFAULTS = {
  'cmi.core.student_id': 'student',
  'cmi.core.student_name': 'Fox, Ann',
  'cmi.core.lesson_location': '',
  'cmi.core.lesson_status': '',
  'cmi.core.entry': 'ab-initio',
  'cmi.core.score.raw': '',
  'cmi.core.score.min': '',
  'cmi.core.score.max': '',
  'cmi.core.total_time': '00:00:00',
  'cmi.core.exit': '',
  'cmi.suspend_data': '',
  'cmi.launch_data': '',
  'cmi.comments': '',
  'cmi.student_data.mastery_score': '',
  'cmi.student_preference.audio': '',
  'cmi.student_preference.language': '',
  'cmi.student_preference.speed': '',
  'cmi.student_preference.text': '',
};

describe('the SCORM runtime', () => {
  let saved: [sco: number, Record<string, unknown>][];
  let events: string[];
  let canStore: boolean;
  let runtime: AddonModScormDataModel12;
  let api: AddonModScormApi;

  const start = ({
    scorm = {},
    defaults = {},
    userdata = {},
    mode = 'normal',
    isFinished = false,
  }: {
    scorm?: Partial<AddonModScormRecord>;
    defaults?: Record<string, string>;
    userdata?: Record<string, string | number>;
    mode?: string;
    isFinished?: boolean;
  } = {}) => {
    saved = [];
    events = [];
    canStore = true;
    const data = { userdata, defaultdata: { ...DEFAULTS, ...defaults } };
    const userData: AddonModScormUserData = { 1: data, 2: { userdata: {}, defaultdata: DEFAULTS } };
    runtime = new AddonModScormDataModel12(
      {
        trigger: (name: string) => void events.push(name.replace('addon_mod_scorm_', '')),
      } as CoreEventsProvider,
      {
        saveTracksSync: (scoId, _attempt, tracks) => {
          const values = tracks.map(({ element, value }) => [element, value]);
          saved.push([scoId, Object.fromEntries(values)]);

          return canStore;
        },
      },
      'site',
      { id: 5, ...scorm } as AddonModScormRecord,
      1,
      1,
      userData,
      mode,
      false,
      undefined,
      isFinished,
    );
    api = offerApi(runtime);
    api.LMSInitialize('');
  };
  const set = (values: Record<string, unknown>) =>
    Object.entries(values).map(([name, value]) => api.LMSSetValue(name, value));

  beforeEach(() => start());

  it('answers thousands of random calls like another runtime', () => {
    let seed = 1;
    const choose = <T>(all: readonly T[]): T => {
      seed = (seed * 48271) % 2147483647;

      return all[seed % all.length];
    };
    for (let run = 0; run < 100; run++) {
      start();
      const other = startOther();
      const log: string[] = [];
      for (const each of [api, other]) {
        each.LMSSetValue('cmi.objectives.0.id', 'first');
        each.LMSSetValue('cmi.interactions.0.id', 'first');
      }
      for (let call = 0; call < 60; call++) {
        const name = choose(NAMES);
        const value = choose(VALUES);
        const isRead = !/\.[1-3]\./.test(name) && choose([true, false]);
        const ask = (each: AddonModScormApi) => [
          String(isRead ? each.LMSGetValue(name) : each.LMSSetValue(name, value)),
          each.LMSGetLastError(),
        ];
        log.push(isRead ? name : `${name} = ${value}`);
        expect(ask(api), log.join('\n')).toEqual(ask(other));
      }
    }
  });

  // Differences that are intended: the other runtime follows other sites, or is more tolerant.
  it.each([
    ['an element that doesn’t exist', 'cmi.core.place', undefined, '201', '401'],
    ['the count of an element that is no list', 'cmi.core._count', undefined, '201', '203'],
    ['an entry that doesn’t exist yet', 'cmi.objectives.0.id', undefined, '0', '201'],
    ['an invalid name', 'cmi.objectives.0.id', 'a b', '405', '0'],
    ['an unknown result', 'cmi.interactions.0.result', 'incorrect', '405', '0'],
    ['an unknown way to leave', 'cmi.core.exit', 'normal', '405', '0'],
    ['an invalid hour', 'cmi.interactions.0.time', '25:00:00', '0', '405'],
    ['a time without its first digit', 'cmi.core.session_time', '0:10:00', '405', '0'],
    ['a long answer', 'cmi.interactions.0.student_response', 'x'.repeat(300), '405', '0'],
    ['more data than has to be stored', 'cmi.suspend_data', 'x'.repeat(4097), '405', '0'],
  ])('has its own result for %s', (_case, name, value, ours, theirs) => {
    const errors = [api, startOther()].map(each => {
      void (value === undefined ? each.LMSGetValue(name) : each.LMSSetValue(name, value));

      return each.LMSGetLastError();
    });

    expect(errors).toEqual([ours, theirs]);
  });

  it('saves changes, and repeats that until they are stored', () => {
    set({ 'cmi.core.lesson_location': 'p2', 'cmi.core.score.raw': 85, 'cmi.comments': 'a' });
    api.LMSCommit('');
    set({ 'cmi.comments': 'b', 'cmi.core.score.raw': '' });
    canStore = false;
    expect([api.LMSCommit(''), api.LMSGetLastError()]).toEqual(['false', '101']);
    canStore = true;
    expect(api.LMSCommit('')).toBe('true');
    api.LMSCommit('');

    const first = { 'cmi.core.lesson_status': 'not attempted', 'cmi.core.lesson_location': 'p2' };
    const changes = { 'cmi.core.score.raw': '', 'cmi.comments': 'ab' };
    expect(saved).toEqual([
      [1, { ...first, 'cmi.core.score.raw': 85, 'cmi.comments': 'a' }],
      [1, changes],
      [1, changes],
    ]);
  });

  it.each<[{ mastery?: string; mode?: string }, { raw?: string; status?: string }, string]>([
    [{}, {}, 'completed'],
    [{ mastery: '80' }, { raw: '85' }, 'passed'],
    [{ mastery: '80' }, { raw: '9', status: 'completed' }, 'failed'],
    [{ mastery: '80' }, { raw: '', status: 'incomplete' }, 'incomplete'],
    [{ mastery: '80', mode: 'browse' }, { raw: '9', status: 'browsed' }, 'browsed'],
  ])(
    'sets the status of a part with %o that wrote %o to %s',
    ({ mastery = '', mode }, { raw, status }, result) => {
      start({ defaults: { 'cmi.student_data.mastery_score': mastery }, mode });
      if (raw !== undefined) {
        api.LMSSetValue('cmi.core.score.raw', raw);
      }
      if (status) {
        api.LMSSetValue('cmi.core.lesson_status', status);
      }
      api.LMSFinish('');

      expect(saved[0][1]['cmi.core.lesson_status']).toBe(result);
    },
  );

  it('adds up the time of all sessions, and follows each navigation request once', () => {
    const play = (time: string, wish?: string) => {
      set({ 'cmi.core.session_time': time, ...(wish && { 'nav.event': wish }) });
      api.LMSFinish('');
      api.LMSInitialize('');

      return saved.at(-1)?.[1]['cmi.core.total_time'];
    };

    expect(play('00:10:00.5', 'continue')).toBe('00:10:00.50');
    expect(play('0001:59:59.5', 'previous')).toBe('02:10:00');
    expect(play('98:00:00')).toBe('100:10:00');
    expect(events.filter(name => name !== 'update_toc')).toEqual(['launch_next_sco', 'launch_prev_sco']);
  });

  it('tells a part that is opened again whether it was interrupted', () => {
    const leave = (exit: string) => {
      api.LMSSetValue('cmi.core.exit', exit);
      runtime.close();
      runtime.loadSco(2);
      runtime.loadSco(1);
      api.LMSInitialize('');

      return api.LMSGetValue('cmi.core.entry');
    };

    expect(api.LMSGetValue('cmi.core.entry')).toBe('ab-initio');
    expect([leave('suspend'), leave('')]).toEqual(['resume', '']);
  });

  it('restores the lists of an earlier session, and keeps their items', () => {
    start({
      userdata: {
        'cmi.objectives_2.id': 'c',
        'cmi.objectives_0.id': 'a',
        'cmi.objectives_0.score.raw': '70',
        'cmi.interactions_0.objectives_1.id': 'd',
      },
    });
    expect(api.LMSGetValue('cmi.objectives._count')).toBe('3');
    expect(api.LMSGetValue('cmi.interactions.0.objectives._count')).toBe('2');

    set({ 'cmi.objectives.0.status': 'passed', 'cmi.objectives.3.id': 'd' });
    expect(api.LMSGetValue('cmi.objectives.0.score.raw')).toBe('70');
    api.LMSCommit('');
    expect(saved[0][1]).toEqual({
      'cmi.core.lesson_status': 'not attempted',
      'cmi.objectives_0.status': 'passed',
      'cmi.objectives_3.id': 'd',
    });
  });

  it('saves the data of a part that closes without finishing, and not as data of the next part', () => {
    vi.spyOn(performance, 'now').mockReturnValueOnce(0).mockReturnValue(90_000);
    start();
    set({ 'cmi.core.lesson_location': 'p2' });
    runtime.close();
    runtime.loadSco(2);

    expect(api.LMSInitialize('')).toBe('true');
    expect(saved[0]).toEqual([
      1,
      {
        'cmi.core.lesson_location': 'p2',
        'cmi.core.lesson_status': 'not attempted',
        'cmi.core.total_time': '00:01:30',
      },
    ]);
  });

  it('allows the next page of a part to continue the session, or to begin it again', () => {
    const begin = () => [api.LMSInitialize(''), api.LMSGetLastError()];
    expect(begin()).toEqual(['false', '101']);
    set({ 'cmi.core.lesson_location': 'p2' });
    runtime.turnPage();
    expect(api.LMSSetValue('cmi.core.lesson_status', 'incomplete')).toBe('true');

    expect(begin()).toEqual(['true', '0']);
    expect(saved[0][1]).toMatchObject({
      'cmi.core.lesson_location': 'p2',
      'cmi.core.lesson_status': 'incomplete',
    });
    expect(begin()).toEqual(['false', '101']);
  });

  it('in a finished attempt, only a better result replaces the old one', () => {
    start({
      isFinished: true,
      defaults: { 'cmi.core.lesson_status': 'completed', 'cmi.core.score.raw': '50' },
    });
    const store = (score: string, status: string, place: string) => {
      const values = { 'cmi.core.score.raw': score, 'cmi.core.lesson_status': status };
      set({ ...values, 'cmi.core.lesson_location': place });
      api.LMSCommit('');

      return saved.at(-1)?.[1];
    };

    expect(store('20', 'failed', 'p1')).toEqual({ 'cmi.core.lesson_location': 'p1' });
    expect(store('', 'incomplete', 'p2')).toEqual({ 'cmi.core.lesson_location': 'p2' });
    const better = { 'cmi.core.score.raw': 100, 'cmi.core.lesson_status': 'passed' };
    expect(store('100', 'passed', 'p3')).toEqual({ 'cmi.core.lesson_location': 'p3', ...better });
    expect(store('80', 'completed', 'p4')).toEqual({ 'cmi.core.lesson_location': 'p4' });
  });

  it('keeps the result if a part of an attempt that has just been finished is opened again', () => {
    set({ 'cmi.core.score.raw': '100', 'cmi.core.lesson_status': 'passed' });
    runtime.close();
    runtime.loadSco(1, true);
    api.LMSInitialize('');
    set({ 'cmi.core.score.raw': '20', 'cmi.core.lesson_status': 'incomplete', 'cmi.suspend_data': 'a' });
    api.LMSCommit('');

    expect(saved.at(-1)?.[1]).toEqual({ 'cmi.suspend_data': 'a' });
  });

  it('saves nothing in a finished attempt that is only browsed', () => {
    start({ isFinished: true, mode: 'browse' });
    set({ 'cmi.core.score.raw': '1' });

    expect([api.LMSCommit(''), api.LMSFinish('')]).toEqual(['true', 'true']);
    expect(saved).toEqual([]);
  });
});

const NAMES = [
  'cmi._children',
  'cmi._version',
  'cmi.core._children',
  'cmi.core.entry',
  'cmi.core.exit',
  'cmi.core.lesson_location',
  'cmi.core.lesson_status',
  'cmi.core.score._children',
  'cmi.core.score.min',
  'cmi.core.score.raw',
  'cmi.core.session_time',
  'cmi.core.student_id',
  'cmi.core.student_name',
  'cmi.interactions._children',
  'cmi.interactions._count',
  'cmi.interactions.0.correct_responses.0.pattern',
  'cmi.interactions.0.latency',
  'cmi.interactions.0.objectives.0.id',
  'cmi.interactions.0.result',
  'cmi.interactions.0.student_response',
  'cmi.interactions.0.time',
  'cmi.interactions.0.type',
  'cmi.interactions.0.weighting',
  'cmi.interactions.1.id',
  'cmi.interactions.2.id',
  'cmi.launch_data',
  'cmi.objectives._children',
  'cmi.objectives._count',
  'cmi.objectives.0.id',
  'cmi.objectives.0.score._children',
  'cmi.objectives.0.score.raw',
  'cmi.objectives.0.status',
  'cmi.objectives.1.id',
  'cmi.objectives.2.id',
  'cmi.student_data._children',
  'cmi.student_data.mastery_score',
  'cmi.student_preference._children',
  'cmi.student_preference.audio',
  'cmi.student_preference.language',
  'cmi.student_preference.speed',
  'cmi.student_preference.text',
  'cmi.suspend_data',
];

const VALUES = [
  '-1',
  '-101',
  '0',
  '0010:01:02.5',
  '00:01:02',
  '1',
  '100',
  '1000',
  '101',
  '50.5',
  'browsed',
  'choice',
  'completed',
  'correct',
  'failed',
  'incomplete',
  'logout',
  'neutral',
  'numeric',
  'passed',
  'suspend',
  'time-out',
  'true-false',
  'wrong',
];

function startOther(): AddonModScormApi {
  const other = new Scorm12API({ autocommit: false, logLevel: 5 });
  other.loadFromJSON({ core: { student_id: 'student', student_name: 'Fox, Ann', entry: 'ab-initio' } }, '');
  other.LMSInitialize('');

  return other as unknown as AddonModScormApi;
}
