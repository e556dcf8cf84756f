import { OnDestroy, Pipe, PipeTransform } from '@angular/core';
import { CoreGradualList } from '@classes/gradual-list';

/** For `@for`: gives a long list little by little, so that the app answers to the finger while its rows are made. */
@Pipe({ name: 'coreGradually', pure: false })
export class CoreGraduallyPipe implements OnDestroy, PipeTransform {
  private rows?: CoreGradualList;
  private count = 0;
  private isDrawing = false;

  transform<T>(list: readonly T[], atOnce = 20): readonly T[] {
    const rows = (this.rows ??= new CoreGradualList(atOnce));
    rows.drawn ||= atOnce;
    this.count = list.length;
    if (rows.drawn >= list.length) {
      return list;
    }
    void this.drawRest(rows);

    return list.slice(0, rows.drawn);
  }

  ngOnDestroy(): void {
    this.count = 0;
  }

  private async drawRest(rows: CoreGradualList): Promise<void> {
    if (!this.isDrawing) {
      this.isDrawing = true;
      // Each step has the page drawn anew.
      while (rows.drawn < this.count) {
        await rows.drawNext();
      }
      this.isDrawing = false;
    }
  }
}
