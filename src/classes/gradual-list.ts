import { firstPageFilled } from './first-page';
import { pause, untilOnScreen } from './pause';

/** How much of a long list is drawn. Slow phones need a moment for each entry, and must answer to the finger meanwhile. */
export class CoreGradualList {
  drawn = 0;

  constructor(readonly atOnce = 1) {}

  /** For lists on the first page: settles when the entries in sight are there. The others come after the whole page. */
  async drawInSight(inSight: number, count: number): Promise<void> {
    await this.drawUpTo(Math.min(inSight, count));
    void firstPageFilled.then(() => this.drawUpTo(count));
  }

  /** Settles when so many entries are there. */
  async drawUpTo(count: number): Promise<void> {
    while (this.drawn < count) {
      await this.drawNext();
    }
  }

  /** Settles when the next entries are there. The first ones are on the screen before others are made. */
  async drawNext(): Promise<void> {
    await (this.drawn === this.atOnce ? untilOnScreen() : pause());
    this.drawn += this.atOnce;
  }
}
