import { Turns } from '@classes/turns';

/** What is sent or stored of attempts. It goes one after the other for each, so that no older answers end up last. */
export class AddonModQuizAttemptWrites {
  private readonly turns = new Turns();
  private readonly newest = new Map<string, Promise<void>>();

  /**
   * @param isSave Whether it only saves. It isn't done if something newer has come when its turn does: that has its answers
   * too, and both end alike.
   */
  take(attempt: string, write: () => Promise<unknown>, isSave = false): Promise<void> {
    const end: Promise<void> = this.takeTurn(attempt, write, () => {
      const newest = this.newest.get(attempt);

      return isSave && newest !== end ? newest : undefined;
    });
    this.newest.set(attempt, end);

    return end;
  }

  private async takeTurn(
    attempt: string,
    write: () => Promise<unknown>,
    findNewer: () => Promise<void> | undefined,
  ): Promise<void> {
    let newer: Promise<void> | undefined;
    await this.turns.take(attempt, async () => {
      newer = findNewer();
      if (!newer) {
        await write();
      }
    });
    // It waits for this turn to end.
    await newer;
  }
}
