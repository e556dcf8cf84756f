import { OnDestroy, Pipe, PipeTransform } from '@angular/core';
import { untilOnScreen } from '@classes/pause';

/** For `@for`: gives a long list little by little, so that the app answers to the finger while its rows are made. */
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
        // The framework's elements wait for the next frame: those of several steps would be drawn in one long task.
        await untilOnScreen();
        // Has the page drawn anew.
        this.drawn += atOnce;
      }
      this.isDrawing = false;
    }
  }
}
