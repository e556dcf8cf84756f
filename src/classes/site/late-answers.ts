/** Milliseconds. What a page has asked together comes together. */
const GATHERING = 1000;
/** Milliseconds between two notices: a slow site would get slower if all screens asked it again and again. */
const PAUSE = 60_000;

/** Tells when a site has answered after all, and otherwise than those who had to do with an older answer believe. */
export class CoreLateAnswers {
  private lastNotice = -PAUSE;
  private notice?: ReturnType<typeof setTimeout>;

  constructor(private readonly tell: () => void) {}

  /** @param older What is shown meanwhile. */
  expect(outcome: Promise<unknown>, older: unknown): void {
    const shown = JSON.stringify(older);
    outcome.then(
      answer => JSON.stringify(answer) !== shown && this.plan(),
      // Whoever asks next hears of it.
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
