import { ChangeDetectorRef, NgZone, OnDestroy, Pipe, PipeTransform, inject } from '@angular/core';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreLanguagePipe } from './language-pipe';

/** Shows the time left until a timestamp, in Unix seconds by the device's clock. It updates itself. */
@Pipe({ name: 'coreTimeLeft', pure: false })
export class CoreTimeLeftPipe
  extends CoreLanguagePipe<[end: number, now: number]>
  implements PipeTransform, OnDestroy
{
  private readonly timeUtils = inject(CoreTimeUtilsProvider);
  private readonly view = inject(ChangeDetectorRef);
  private end = 0;
  private now = Date.now();
  // Outside the zone, so that only this view is checked for changes, not the whole page.
  private readonly timer = inject(NgZone).runOutsideAngular(() => setInterval(() => this.tick(), 1000));

  override transform(end: number): string {
    this.end = end;

    return super.transform(end, this.now);
  }

  ngOnDestroy(): void {
    clearInterval(this.timer);
  }

  protected write(end: number, now: number): string {
    return this.timeUtils.formatTime(Math.max(0, Math.round(end - now / 1000)));
  }

  private tick(): void {
    const before = this.transform(this.end);
    this.now = Date.now();
    // The text often stays the same, for example while it only shows days and hours.
    if (this.transform(this.end) !== before) {
      this.view.detectChanges();
    }
  }
}
