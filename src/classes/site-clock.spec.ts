import { CoreSiteClock } from './site-clock';

/** Unix seconds by the clock of the site. */
const EXAM = { start: 1_000_000, end: 1_001_200 };
const HOUR = 3600;

describe('the clock of a device beside that of a site', () => {
  const store = vi.fn(async () => undefined);
  const nobody = async (): Promise<never> => {
    throw new Error('Nobody should be asked.');
  };

  beforeEach(() => {
    store.mockClear();
    vi.useFakeTimers({ now: EXAM.start * 1000 });
  });
  afterEach(() => vi.useRealTimers());

  /** Sets it, or lets the device sleep. */
  const leap = (seconds: number): void => void vi.setSystemTime(Date.now() + seconds * 1000);

  /** One that has heard of the site's time. */
  const makeSure = async (): Promise<CoreSiteClock> => {
    const clock = new CoreSiteClock(0, store);
    await clock.note(EXAM.start, 1);

    return clock;
  };

  it('gives nobody more time who puts it back', async () => {
    const clock = await makeSure();
    leap(-900);
    expect([clock.toDevice(EXAM.end), clock.isSure]).toEqual([EXAM.end - 900, true]);
  });

  it.each([
    ['right, and the site was slow', 30, 0],
    ['half a minute ahead', 1, 30],
    ['half a minute behind', 1, -30],
  ])('knows whether it is %s', async (_case, took, ahead) => {
    const clock = new CoreSiteClock(0, store);
    leap(ahead + took);
    await clock.note(EXAM.start, took);
    expect(Math.abs(clock.toDevice(EXAM.end) - EXAM.end - ahead)).toBeLessThanOrEqual(1);
  });

  it.each([
    ['put right while the app was closed', -600, 0, 300, false],
    ['put right while the app was closed, and behind before', -HOUR, 0, 300, false],
    ['as wrong as before', HOUR, HOUR, 300, false],
    ['as wrong as before, and the time is over', HOUR, HOUR, 1200, true],
    ['right, and the time is over', 0, 0, 1200, true],
  ])('ends what the site says is over, where it is %s', async (_case, before, ahead, passed, isOver) => {
    leap(ahead + passed);
    const clock = new CoreSiteClock(before, store);
    const askSite = async (): Promise<boolean> => {
      await clock.note(EXAM.start + passed, 1);

      return true;
    };
    expect(clock.isSure).toBe(false);
    expect(await clock.isOver(EXAM, askSite, nobody)).toBe(isOver);
    expect([clock.toDevice(EXAM.end), clock.isSure]).toEqual([EXAM.end + ahead, true]);
    expect(store.mock.lastCall).toEqual([ahead]);
  });

  it('has others decide where it may have slept, or was only known before the app was closed', async () => {
    const slept = await makeSure();
    leap(1201);
    const guessed = new CoreSiteClock(0, store);
    for (const clock of [slept, guessed]) {
      const isOver = (site: boolean | undefined, user: boolean): Promise<boolean> =>
        clock.isOver(
          EXAM,
          async () => site,
          async () => user,
        );
      expect(await isOver(false, false)).toBe(true);
      expect(await isOver(true, false)).toBe(false);
      expect(await isOver(undefined, true)).toBe(true);
    }
    expect(await (await makeSure()).isOver(EXAM, nobody, nobody)).toBe(true);
  });

  it.each([
    ['it was right, and is', 0, 60, EXAM.end],
    ['it was wrong, and is', HOUR, HOUR + 60, EXAM.end + HOUR],
    ['it was behind, and has been put right', -HOUR, 60, EXAM.end],
    ['it was ahead, and has been put right', HOUR, 60, EXAM.end],
    ['nobody knows how far it is behind', 0, -200, EXAM.end - 200],
    ['nobody knows how far it is ahead', 0, 2 * HOUR, EXAM.end],
  ])('guesses an end for what goes on by the word of the site, where %s', (_case, before, ahead, end) => {
    leap(ahead);
    const clock = new CoreSiteClock(before, store);
    clock.fit(EXAM);
    expect([clock.toDevice(EXAM.end), clock.isSure]).toEqual([end, false]);
  });
});
