import { Turns } from '@classes/turns';

/** Runs requests and saves for each attempt one after the other, so that older answers can't overwrite newer ones. */
export class AddonModQuizAttemptWrites {
  private readonly turns = new Turns();
  private readonly newest = new Map<string, Promise<void>>();

  /**
   * @param isSave Whether this only saves answers. It is skipped if a newer request is waiting when its turn comes: that
   * one includes these answers, and both get the same result.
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
    // The newer request waits for this turn to end.
    await newer;
  }
}
