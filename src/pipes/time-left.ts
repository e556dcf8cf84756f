import { ChangeDetectorRef, NgZone, OnDestroy, Pipe, PipeTransform, inject } from '@angular/core';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreLanguagePipe } from './language-pipe';

/** Shows how much time is left until a moment, in Unix seconds by the clock of the device. It counts down by itself. */
@Pipe({ name: 'coreTimeLeft', pure: false })
export class CoreTimeLeftPipe
  extends CoreLanguagePipe<[end: number, now: number]>
  implements PipeTransform, OnDestroy
{
  private readonly timeUtils = inject(CoreTimeUtilsProvider);
  private readonly view = inject(ChangeDetectorRef);
  private end = 0;
  private now = Date.now();
  // Outside the zone, so that only this view is refreshed and not the whole screen.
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
    // Days and hours stay the same for long.
    if (this.transform(this.end) !== before) {
      this.view.detectChanges();
    }
  }
}
