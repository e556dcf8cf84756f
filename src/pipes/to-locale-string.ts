import { Pipe, inject, PipeTransform } from '@angular/core';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { toNumber } from '@providers/utils/utils/flags';
import { CoreLanguagePipe } from './language-pipe';

/** Shows a timestamp, in seconds, as a short date with the time. */
@Pipe({ name: 'coreToLocaleString', pure: false })
export class CoreToLocaleStringPipe
  extends CoreLanguagePipe<[number | string | null | undefined]>
  implements PipeTransform
{
  private readonly timeUtils = inject(CoreTimeUtilsProvider);

  protected write(timestamp: number | string | null | undefined): string {
    const seconds = toNumber(timestamp);

    return seconds === undefined ? '' : this.timeUtils.userDate(seconds * 1000, 'core.strftimedatetimeshort');
  }
}
