import { inject } from '@angular/core';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** What a page does while a notice covers it, one thing at a time. Made in a field of the page. */
export class CoveredWork {
  isBusy = false;

  private readonly domUtils = inject(CoreDomUtilsProvider);
  private running: Promise<unknown> = Promise.resolve();

  /**
   * Returns the error, if there was one. Check `isBusy` before you call it.
   *
   * @param text Translation key.
   * @param isCovered Whether there is something on the page yet.
   */
  run(
    work: () => Promise<unknown>,
    text?: string,
    isCovered = true,
  ): Promise<{ error: unknown } | undefined> {
    const running = this.cover(work, text, isCovered);
    this.running = running;

    return running;
  }

  /** Until what it does at the moment is done. */
  async wait(): Promise<void> {
    await this.running;
  }

  private async cover(
    work: () => Promise<unknown>,
    text: string | undefined,
    isCovered: boolean,
  ): Promise<{ error: unknown } | undefined> {
    this.isBusy = true;
    const overlay = isCovered ? this.domUtils.showModalLoading(text, true) : undefined;
    const failure = await work().then(
      () => undefined,
      (error: unknown) => ({ error }),
    );
    await overlay?.dismiss();
    this.isBusy = false;

    return failure;
  }
}
