import { CoreSiteClock } from './site-clock';

/** Unix seconds by the clock of the site. */
const EXAM = { start: 1_000_000, end: 1_001_200 };
const HOUR = 3600;

describe('the clock of a device beside that of a site', () => {
  const store = vi.fn(async () => undefined);
  const asleep = async (): Promise<never> => {
    throw new Error('Nobody should be asked.');
  };

  beforeEach(() => {
    store.mockClear();
    vi.useFakeTimers({ now: EXAM.start * 1000 });
  });
  afterEach(() => vi.useRealTimers());

  /** Sets it, or lets the device sleep. */
  const leap = (seconds: number): void => void vi.setSystemTime(Date.now() + seconds * 1000);

  it('gives nobody more time who puts it back', () => {
    const clock = new CoreSiteClock(0, store);
    leap(-900);
    expect([clock.toDevice(EXAM.end), clock.isSure]).toEqual([EXAM.end - 900, true]);
  });

  it('ends nothing because it is put right', async () => {
    leap(-HOUR);
    const clock = new CoreSiteClock(-HOUR, store);
    leap(HOUR);
    expect(await clock.isOver(EXAM, async () => true, asleep)).toBe(false);
    expect([clock.toDevice(EXAM.end), clock.isSure]).toEqual([EXAM.end, true]);
    expect(store.mock.lastCall).toEqual([0]);
  });

  it('has others decide where it may have slept, or nobody knows how wrong it is', async () => {
    const slept = new CoreSiteClock(0, store);
    leap(1201);
    const unknown = new CoreSiteClock(undefined, store);
    for (const clock of [slept, unknown]) {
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
    expect(await new CoreSiteClock(0, store).isOver(EXAM, asleep, asleep)).toBe(true);
  });

  it.each([
    ['was right, and is', 0, 0, true],
    ['was wrong, and is', HOUR, HOUR, true],
    ['was wrong, and has been put right since', -HOUR, 0, false],
    ['was ahead, and has been put right since', HOUR, 0, false],
  ])('%s: what goes on there goes on here', async (_case, known, ahead, isSure) => {
    leap(ahead + 60);
    const clock = new CoreSiteClock(known, store);
    expect(await clock.fit(EXAM)).toBe(true);
    expect([clock.toDevice(EXAM.end), clock.isSure]).toEqual([EXAM.end + ahead, isSure]);
  });

  it('knows no end for what has long been over by every account', async () => {
    leap(2 * HOUR);
    expect(await new CoreSiteClock(0, store).fit(EXAM)).toBe(false);
  });

  it.each([
    ['nobody knows how far it is behind', undefined, -200, EXAM.end - 200],
    ['it was put back since', 0, -200, EXAM.end - 200],
    ['nobody knows how far it is ahead', undefined, 2 * HOUR, EXAM.end],
  ])('ends nothing that was begun elsewhere where %s', async (_case, known, ahead, end) => {
    leap(ahead);
    const clock = new CoreSiteClock(known, store);
    expect(await clock.fit(EXAM)).toBe(true);
    expect([clock.toDevice(EXAM.end), clock.isSure]).toEqual([end, false]);
  });
});
