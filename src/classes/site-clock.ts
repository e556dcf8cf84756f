/** Seconds that a site may take to answer. A smaller difference doesn't prove that a clock is wrong. */
export const SLOW_ANSWER = 60;

/** Seconds by which two clocks may part without one of them having been set. */
const SAME = 5;

/** What has a time limit, as its site knows it. Unix seconds. */
export interface CoreTimeLimit {
  start: number;
  end: number;
}

/**
 * The clock of the device, corrected by that of a site. It is compared with `performance.now()`, which can't be set, but may
 * stand still while the device sleeps. What was known before the app was closed is only a guess: the device may have been set since.
 */
export class CoreSiteClock {
  private begun = { set: Date.now(), steady: performance.now() };
  /** Whether the site has told its time since. */
  private isKnown = false;

  /**
   * @param ahead Seconds by which the device was ahead when the app was closed.
   * @param store Keeps what it is now.
   */
  constructor(
    private ahead: number,
    private readonly store: (ahead: number) => Promise<void>,
  ) {}

  /**
   * Whether what is over by this clock is over. Where it has leapt, it may have been put right, and may as well have slept
   * with the device.
   */
  get isSure(): boolean {
    return this.isKnown && this.leap <= SLOW_ANSWER;
  }

  /** What the device will show then. Putting the device's clock back gives no more time. */
  toDevice(time: number): number {
    return time + this.ahead + Math.min(this.leap, 0);
  }

  hasCome(time: number): boolean {
    return this.toDevice(time) <= Date.now() / 1000;
  }

  /**
   * @param now Unix seconds: what the site has just taken for the time.
   * @param took Seconds until its answer was here. By no more than these, the clock of the device may only seem to be ahead.
   */
  async note(now: number, took: number): Promise<void> {
    const ahead = Math.round(Date.now() / 1000) - now;
    this.begin(ahead < -1 || ahead > took + 1 ? ahead : 0, true);
    await this.store(this.ahead);
  }

  /** For what goes on by the word of the site, which hasn't told its time: guesses a difference by which it does so here too. */
  fit({ start, end }: CoreTimeLimit): void {
    const now = Date.now() / 1000;
    const { ahead, leap } = this;
    const goesOn = (other: number): boolean => start + other <= now + SLOW_ANSWER && now < end + other;
    if (!goesOn(ahead + Math.min(leap, 0))) {
      // What hasn't begun yet by a device that is behind has begun by now.
      this.begin([ahead + leap, 0].find(goesOn) ?? Math.min(Math.round(now - start), 0), false);
    }
  }

  /**
   * Whether something is over whose end has come by this clock. Ask it before anything is ended.
   *
   * @param askSite Whether it goes on there; saves what is new first, and has the site's time noted where that tells it.
   * Nothing where the site can't tell.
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
    const isLate = this.hasCome(limit.end + SLOW_ANSWER);
    const goesOn = await askSite();
    if (goesOn === false) {
      return true;
    }
    if (this.isSure) {
      return this.hasCome(limit.end);
    }
    if (goesOn && isLate) {
      this.fit(limit);

      return false;
    }

    return askUser();
  }

  private begin(ahead: number, isKnown: boolean): void {
    this.ahead = ahead;
    this.isKnown = isKnown;
    this.begun = { set: Date.now(), steady: performance.now() };
  }

  /** Seconds by which the clock of the device was put forward since the beginning, or back. */
  private get leap(): number {
    const { set, steady } = this.begun;
    const leap = Math.round((Date.now() - set - (performance.now() - steady)) / 1000);

    return Math.abs(leap) > SAME ? leap : 0;
  }
}
