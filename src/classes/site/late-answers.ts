/** Milliseconds. Collects the answers to requests that a page has sent together. */
const GATHERING = 1000;
/** Milliseconds between two events: a slow site would get even slower if all pages loaded again and again. */
const PAUSE = 60_000;

/** Triggers an event when a site has answered late, and pages show an older answer that was different. */
export class CoreLateAnswers {
  private lastNotice = -PAUSE;
  private notice?: ReturnType<typeof setTimeout>;

  constructor(private readonly tell: () => void) {}

  /** @param older The answer that is shown meanwhile. */
  expect(outcome: Promise<unknown>, older: unknown): void {
    const shown = JSON.stringify(older);
    outcome.then(
      answer => JSON.stringify(answer) !== shown && this.plan(),
      // The next request reports the error.
      () => undefined,
    );
  }

  private plan(): void {
    const wait = Math.max(GATHERING, this.lastNotice + PAUSE - performance.now());
    this.notice ??= setTimeout(() => {
      this.notice = undefined;
      this.lastNotice = performance.now();
      this.tell();
    }, wait);
  }
}
