/** Milliseconds. What a page has asked together comes together. */
const GATHERING = 1000;
/** Milliseconds between two notices: a slow site would get slower if all screens asked it again and again. */
const PAUSE = 60_000;

/** Triggers an event when a site has answered after all, and the screens show an older answer that was different. */
export class CoreLateAnswers {
  private lastNotice = -PAUSE;
  private notice?: ReturnType<typeof setTimeout>;

  constructor(private readonly tell: () => void) {}

  /** @param older What is shown meanwhile. */
  expect(outcome: Promise<unknown>, older: unknown): void {
    const shown = JSON.stringify(older);
    outcome.then(
      answer => JSON.stringify(answer) !== shown && this.plan(),
      // The next request will report the failure.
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
