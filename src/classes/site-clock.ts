/** Seconds that a site may take to answer. A smaller difference doesn't prove that a clock is wrong. */
export const SLOW_ANSWER = 60;

/** Seconds by which two clocks may drift apart without having been set. */
const SAME = 5;

/** A time limit by the site's clock, in Unix seconds. */
export interface CoreTimeLimit {
  start: number;
  end: number;
}

/**
 * The device's clock, corrected by the site's. It is compared with `performance.now()`, which can't be set, but may stop
 * while the device sleeps. After a restart of the app the difference is only an estimate, because the device's clock may
 * have been set meanwhile.
 */
export class CoreSiteClock {
  private begun = { set: Date.now(), steady: performance.now() };
  /** Whether the site has sent its time since the app was started. */
  private isKnown = false;

  /**
   * @param ahead Seconds by which the device was ahead when the app was closed.
   * @param store Stores the current difference.
   */
  constructor(
    private ahead: number,
    private readonly store: (ahead: number) => Promise<void>,
  ) {}

  /**
   * Whether the end of a time limit can be trusted. After a jump of the clock it can't: either the clock was corrected,
   * or the device has slept.
   */
  get isSure(): boolean {
    return this.isKnown && this.leap <= SLOW_ANSWER;
  }

  /** The time that the device's clock will show then. Setting it back doesn't give more time. */
  toDevice(time: number): number {
    return time + this.ahead + Math.min(this.leap, 0);
  }

  hasCome(time: number): boolean {
    return this.toDevice(time) <= Date.now() / 1000;
  }

  /**
   * @param now The site's time in Unix seconds.
   * @param took Seconds until the answer arrived. The device's clock may seem to be ahead by this time, without being
   * wrong.
   */
  async note(now: number, took: number): Promise<void> {
    const ahead = Math.round(Date.now() / 1000) - now;
    this.begin(ahead < -1 || ahead > took + 1 ? ahead : 0, true);
    await this.store(this.ahead);
  }

  /**
   * For something that is still open on a site that hasn't sent its time: estimates a difference with which it is also
   * open here.
   */
  fit({ start, end }: CoreTimeLimit): void {
    const now = Date.now() / 1000;
    const { ahead, leap } = this;
    const goesOn = (other: number): boolean => start + other <= now + SLOW_ANSWER && now < end + other;
    if (!goesOn(ahead + Math.min(leap, 0))) {
      // By the clock of a device that is behind, it hasn't started yet: assume that it starts now.
      this.begin([ahead + leap, 0].find(goesOn) ?? Math.min(Math.round(now - start), 0), false);
    }
  }

  /**
   * Whether a time limit is really over when this clock says so. Call it before anything is ended.
   *
   * @param askSite Whether it is still open on the site. Saves unsaved changes first, and calls `note` if the site sends
   * its time. Returns `undefined` if the site can't be reached.
   * @param askUser Whether the user wants to end it, because nothing else can decide.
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

  /** Seconds by which the device's clock was set ahead since the beginning; negative if it was set back. */
  private get leap(): number {
    const { set, steady } = this.begun;
    const leap = Math.round((Date.now() - set - (performance.now() - steady)) / 1000);

    return Math.abs(leap) > SAME ? leap : 0;
  }
}
