import { Pipe, inject, PipeTransform } from '@angular/core';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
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
    const value = timestamp || Date.now();
    const time = typeof value === 'string' ? parseInt(value, 10) : value;
    if (Number.isNaN(time)) {
      this.logger.error('Invalid value received', value);

      return String(value);
    }
    const key = (format || 'strftimedaydatetime').replace(/^(?=strf|df)/, 'core.');

    return this.timeUtils.userDate(time, key, convert ?? !/^core\.df/.test(key));
  }
}
