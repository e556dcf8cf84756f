import { CoreLoggerProvider } from '@providers/logger';
import type { AddonModQuizAttemptRecord, AddonModQuizQuizData } from '../../site-functions';
import { AddonModQuizAutoSave } from './auto-save';

describe('the autosave of a quiz', () => {
  const quiz = { autosaveperiod: 10 } as AddonModQuizQuizData;
  const attempt = {} as AddonModQuizAttemptRecord;
  let answers: Record<string, string>;
  let isNearlyOver: boolean;
  /** The unsaved answers of the page. */
  let unsent: Record<string, string>;
  let failure: unknown;
  const saved = vi.fn();
  const refused = vi.fn();
  const openPopover = vi.fn(async () => ({ dismissed: new Promise(() => undefined), dismiss: vi.fn() }));
  let autoSave: AddonModQuizAutoSave;

  beforeEach(() => {
    vi.useFakeTimers();
    vi.clearAllMocks();
    answers = { name: 'a' };
    isNearlyOver = false;
    unsent = {};
    failure = undefined;
    const loggers = new CoreLoggerProvider();
    loggers.enabled = false;
    autoSave = new AddonModQuizAutoSave(
      { element: document.body, saved: () => undefined, refused },
      'button',
      loggers,
      { openPopover } as any,
      { getAnswersFromForm: () => ({ ...answers }) } as any,
      {
        findNewAnswers: () => unsent,
        isAttemptTimeNearlyOver: () => isNearlyOver,
        saveAttempt: async (_quiz: unknown, _attempt: unknown, sent: unknown) => {
          saved(sent);
          if (failure) {
            throw failure;
          }
        },
      } as any,
    );
    document.body.innerHTML = '<form></form>';
  });
  afterEach(() => {
    autoSave.cancelAutoSave();
    autoSave.stopCheckChangesProcess();
    vi.useRealTimers();
    document.body.innerHTML = '';
  });

  const start = (record = quiz): void =>
    autoSave.startCheckChangesProcess(record, attempt, {}, false, 'site');
  const pass = (seconds: number): Promise<unknown> => vi.advanceTimersByTimeAsync(seconds * 1000);
  const change = (name: string): void => void (answers = { name });

  it('saves all changes together, one period after the first was noticed', async () => {
    start();
    await pass(3);
    change('b');
    await pass(9);
    change('c');
    await pass(2.9);
    expect(saved).not.toHaveBeenCalled();
    await pass(0.1);
    expect(saved.mock.calls).toEqual([[{ name: 'c' }]]);
    await pass(60);
    expect(saved).toHaveBeenCalledOnce();
  });

  it('saves changes from before the first check, once', async () => {
    unsent = answers;
    start();
    await pass(60);
    expect(saved.mock.calls).toEqual([[{ name: 'a' }]]);
  });

  it('reports a failure once, and tries again until it succeeds', async () => {
    const states: boolean[] = [];
    autoSave.onError().subscribe(state => states.push(state));
    start();
    await pass(3);
    change('b');
    failure = new Error('The line is broken');
    await pass(32);
    expect([saved.mock.calls.length, openPopover.mock.calls.length]).toEqual([3, 1]);
    failure = undefined;
    await pass(10);
    expect([saved.mock.calls.length, states]).toEqual([4, [false, true, false]]);
  });

  it.each<[string, object]>([
    ['the site', { errorcode: 'submissionoutofsequence', message: 'One of them was answered elsewhere' }],
    ['a firewall', { isUnstorable: true, message: 'Use other words' }],
  ])('shows why %s refuses it, and saves later answers', async (_who, reason) => {
    start();
    await pass(3);
    change('b');
    failure = reason;
    await pass(12);
    expect([refused.mock.calls, openPopover.mock.calls]).toEqual([[[failure]], []]);
    failure = undefined;
    change('c');
    await pass(12);
    expect(saved.mock.lastCall).toEqual([{ name: 'c' }]);
  });

  it.each<[string, () => void]>([
    ['automatic saving is disabled', () => start({ ...quiz, autosaveperiod: 0 })],
    [
      'the time is nearly over',
      () => {
        isNearlyOver = true;
        start();
      },
    ],
    [
      'the page sends its answers itself',
      () => {
        start();
        setTimeout(() => {
          autoSave.cancelAutoSave();
          autoSave.stopCheckChangesProcess();
        }, 12_000);
      },
    ],
  ])('saves nothing if %s', async (_case, prepare) => {
    prepare();
    await pass(3);
    change('b');
    await pass(60);
    expect(saved).not.toHaveBeenCalled();
  });
});
