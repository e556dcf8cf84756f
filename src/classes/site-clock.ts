/** Seconds that a site may take to answer. By less, nobody can tell that a clock is wrong. */
export const SLOW_ANSWER = 60;

/** Seconds by which two clocks may part without one of them having been set. */
const SAME = 5;

/** What has a time limit, as its site knows it. Unix seconds. */
export interface CoreTimeLimit {
  start: number;
  end: number;
}

/**
 * The clock of the device, corrected by that of a site, while something runs there. It is watched by another clock that nobody
 * can set, but which may stand still while the device sleeps.
 */
export class CoreSiteClock {
  private begun = { set: Date.now(), steady: performance.now() };
  private isKnown: boolean;
  private ahead: number;

  /**
   * @param ahead Seconds by which the device is ahead. Nothing where nobody knows.
   * @param store Keeps it when it turns out to be another one.
   */
  constructor(
    ahead: number | undefined,
    private readonly store: (ahead: number) => Promise<void>,
  ) {
    this.isKnown = ahead !== undefined;
    this.ahead = ahead ?? 0;
  }

  /**
   * Whether what is over by this clock is over. Where it has leapt, it may have been put right, and may as well have slept
   * with the device.
   */
  get isSure(): boolean {
    return this.isKnown && this.leap <= SLOW_ANSWER;
  }

  /** What the device will show then. Whoever puts its clock back gets no more time. */
  toDevice(time: number): number {
    return time + this.ahead + Math.min(this.leap, 0);
  }

  /**
   * For what goes on by the word of the site: finds the difference by which it does so here too. Answers whether it may go on: it
   * is over only where a known difference says so.
   */
  async fit({ start, end }: CoreTimeLimit): Promise<boolean> {
    const now = Date.now() / 1000;
    const { ahead, leap, isKnown } = this;
    const goesOn = (other: number): boolean => start + other <= now + SLOW_ANSWER && now < end + other;
    if (goesOn(ahead + Math.min(leap, 0))) {
      return true;
    }
    const found = [ahead + leap, 0].find(goesOn);
    // The device may just have forgotten that its clock was wrong.
    this.isKnown &&= found === ahead + leap;
    // What hasn't begun yet by a device that is behind has begun by now.
    this.ahead = found ?? Math.min(Math.round(now - start), 0);
    this.begun = { set: Date.now(), steady: performance.now() };
    if (this.isKnown) {
      await this.store(this.ahead);
    }

    return found !== undefined || !isKnown || now < end + ahead;
  }

  /**
   * Whether something is over whose end has come by this clock. Ask it before anything is ended.
   *
   * @param askSite Whether it goes on there; saves what is new first. Nothing where the site can't tell.
   * @param askUser Whether its user ends it: who else could tell?
   */
  async isOver(
    limit: CoreTimeLimit,
    askSite: () => Promise<boolean | undefined>,
    askUser: () => Promise<boolean>,
  ): Promise<boolean> {
    if (this.isSure) {
      return true;
    }
    const isLate = Date.now() / 1000 - this.toDevice(limit.end) > SLOW_ANSWER;
    const goesOn = await askSite();
    if (goesOn && isLate) {
      await this.fit(limit);

      return false;
    }

    return goesOn === false || askUser();
  }

  /** Seconds by which the clock of the device was put forward since the beginning, or back. */
  private get leap(): number {
    const { set, steady } = this.begun;
    const leap = Math.round((Date.now() - set - (performance.now() - steady)) / 1000);

    return Math.abs(leap) > SAME ? leap : 0;
  }
}
