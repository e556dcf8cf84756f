import { DestroyRef, inject } from '@angular/core';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import type { CoreSyncBaseProvider } from './base-sync';

let lastScreen = 0;

/** Keeps what waits of an item on the device while a screen works on it. Made in a field of the screen, and ends with it. */
export class CoreSyncHold {
  private readonly blocks = inject(CoreSyncProvider);
  private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
  // Two copies of a screen may be there at once: the one that goes must not free the item of the other.
  private readonly operation = `screen-${++lastScreen}`;
  private id?: string | number;
  private isOver = false;

  /** @param component Names the item together with its id. */
  constructor(
    private readonly component: string,
    private readonly sync: Pick<CoreSyncBaseProvider, 'leaveToScreen'>,
  ) {
    inject(DestroyRef).onDestroy(() => this.end());
  }

  /** Also waits for what is just being sent: call it before what is stored is read. */
  async begin(id: string | number): Promise<void> {
    if (this.isOver || this.id !== undefined) {
      return;
    }
    this.id = id;
    this.blocks.blockOperation(this.component, id, this.operation, this.siteId);
    await this.sync.leaveToScreen(id, this.siteId);
  }

  /** For a screen that goes, where the one below it sends what waits before this one is destroyed. */
  end(): void {
    this.isOver = true;
    if (this.id !== undefined) {
      this.blocks.unblockOperation(this.component, this.id, this.operation, this.siteId);
    }
  }
}
