import { Pipe, inject, PipeTransform } from '@angular/core';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { toNumber } from '@providers/utils/utils/flags';
import { CoreLanguagePipe } from './language-pipe';

/**
 * Shows a timestamp, in milliseconds, now by default. The format is the name of a text such as "strftimedate", or a
 * format itself; `convert` says whether it has the site's "%" tokens.
 */
@Pipe({ name: 'coreFormatDate', pure: false })
export class CoreFormatDatePipe
  extends CoreLanguagePipe<[timestamp?: number | string | null, format?: string, convert?: boolean]>
  implements PipeTransform
{
  private readonly timeUtils = inject(CoreTimeUtilsProvider);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFormatDatePipe');

  protected write(timestamp?: number | string | null, format?: string, convert?: boolean): string {
    // Templates multiply seconds by 1000. If a site sends something else, the result is NaN, and must not be shown as now.
    const value = Number.isNaN(timestamp) ? '' : timestamp || Date.now();
    const time = toNumber(value);
    if (time === undefined) {
      this.logger.error('Invalid value received', value);

      return String(value);
    }
    const key = (format || 'strftimedaydatetime').replace(/^(?=strf|df)/, 'core.');

    return this.timeUtils.userDate(time, key, convert ?? !/^core\.df/.test(key));
  }
}
