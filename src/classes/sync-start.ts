import type { CoreCanceledError } from '@providers/utils/dom/dialogs';

/** The beginning of a synchronisation. Until something leaves the device, a screen that works on the same can end it. */
export class CoreSyncStart {
  private readonly stop = new AbortController();
  private isOver = false;
  private isAwaited = false;
  private isCut = false;

  get isGivenUp(): boolean {
    return this.stop.signal.aborted;
  }

  /** Whether something was left for later, because a screen wanted to begin. */
  get isUnfinished(): boolean {
    return this.isGivenUp || this.isCut;
  }

  /** Once something has left the device, only what can as well go later stays. */
  giveUp(): void {
    this.isAwaited = true;
    if (!this.isOver) {
      // No message: the user has opened a screen that works with the item.
      this.stop.abort({ coreCanceled: true } satisfies CoreCanceledError);
    }
  }

  /** Ask it before something that can as well go later, so that no screen waits for that. */
  canGoOn(): boolean {
    this.isCut ||= this.isAwaited;

    return !this.isCut;
  }

  /** Call it before anything changes, on the site or on the device. Fails after it was given up. */
  end(): void {
    this.stop.signal.throwIfAborted();
    this.isOver = true;
  }

  /** Fails as soon as it is given up, while the work may still wait for the site: it calls `end` before it changes anything. */
  async unlessGivenUp<T>(work: () => Promise<T>): Promise<T> {
    const { signal } = this.stop;
    signal.throwIfAborted();
    const givenUp = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });

    return Promise.race([work(), givenUp]);
  }
}
