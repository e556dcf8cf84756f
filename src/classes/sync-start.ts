import type { CoreCanceledError } from '@providers/utils/dom/dialogs';

/** The beginning of a synchronisation. A page that works on the same item can cancel it until something is sent. */
export class CoreSyncStart {
  /** Whether a page is waiting for the end of the synchronisation. Then leave out work that can wait: it is sent later. */
  isAwaited = false;
  private readonly stop = new AbortController();
  private hasChanged = false;

  /** Cancels the synchronisation. If something was already sent, only work that can wait is left out. */
  cancel(): void {
    this.isAwaited = true;
    if (!this.hasChanged) {
      // Without a message, because the user has only opened a page that works on the item.
      this.stop.abort({ coreCanceled: true } satisfies CoreCanceledError);
    }
  }

  /** Call it before anything changes, on the site or on the device. Throws if the synchronisation was already cancelled. */
  forbidCancelling(): void {
    this.stop.signal.throwIfAborted();
    this.hasChanged = true;
  }

  /**
   * Rejects as soon as the synchronisation is cancelled, even if the work still waits for the site. The work calls
   * `forbidCancelling` before it changes anything.
   */
  async unlessCancelled<T>(work: () => Promise<T>): Promise<T> {
    const { signal } = this.stop;
    signal.throwIfAborted();
    const cancelled = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });

    return Promise.race([work(), cancelled]);
  }
}
