import { Pipe, inject, PipeTransform } from '@angular/core';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { toNumber } from '@providers/utils/utils/flags';
import { CoreLanguagePipe } from './language-pipe';

/** Shows a number of seconds in words. */
@Pipe({ name: 'coreDuration', pure: false })
export class CoreDurationPipe
  extends CoreLanguagePipe<[number | string | null | undefined]>
  implements PipeTransform
{
  private readonly timeUtils = inject(CoreTimeUtilsProvider);

  protected write(duration: number | string | null | undefined): string {
    const seconds = toNumber(duration);

    return seconds === undefined ? '' : this.timeUtils.formatTime(seconds).trim();
  }
}
