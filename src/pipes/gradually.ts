import { OnDestroy, Pipe, PipeTransform } from '@angular/core';
import { untilOnScreen } from '@classes/pause';

/** For `@for`: returns a long list step by step, so that the app stays responsive while the rows are created. */
@Pipe({ name: 'coreGradually', pure: false })
export class CoreGraduallyPipe implements OnDestroy, PipeTransform {
  private drawn = 0;
  private count = 0;
  private isDrawing = false;

  transform<T>(list: readonly T[], atOnce = 20): readonly T[] {
    this.drawn ||= atOnce;
    this.count = list.length;
    if (this.drawn >= list.length) {
      return list;
    }
    void this.drawRest(atOnce);

    return list.slice(0, this.drawn);
  }

  ngOnDestroy(): void {
    this.count = 0;
  }

  private async drawRest(atOnce: number): Promise<void> {
    if (!this.isDrawing) {
      this.isDrawing = true;
      while (this.drawn < this.count) {
        // The framework's elements render in the next frame: without this pause, those of several steps would be rendered
        // in one long task.
        await untilOnScreen();
        // Starts change detection for the page.
        this.drawn += atOnce;
      }
      this.isDrawing = false;
    }
  }
}
