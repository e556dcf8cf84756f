import { inject } from '@angular/core';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** Work of a page that is covered by a notice meanwhile, one task at a time. Create it in a field of the page. */
export class CoveredWork {
  isBusy = false;

  private readonly domUtils = inject(CoreDomUtilsProvider);
  private running: Promise<unknown> = Promise.resolve();

  /**
   * Returns the error, if there was one. Check `isBusy` before you call it.
   *
   * @param text Translation key.
   * @param isCovered Whether the page already has contents that the notice has to cover.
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

  /** Resolves when the current work has ended. */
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
