import { Pipe, PipeTransform } from '@angular/core';
import { CoreConstants } from '@constants';
import { twoDigits } from '@providers/utils/text/plain';
import { toNumber } from '@providers/utils/utils/flags';

/** Shows a number of seconds as hours, minutes and seconds: "01:02:03". */
@Pipe({ name: 'coreSecondsToHMS' })
export class CoreSecondsToHMSPipe implements PipeTransform {
  transform(value: number | string | null | undefined): string {
    const seconds = Math.max(0, Math.floor(toNumber(value) ?? 0));

    return [
      seconds / CoreConstants.SECONDS_HOUR,
      (seconds % CoreConstants.SECONDS_HOUR) / CoreConstants.SECONDS_MINUTE,
      seconds % CoreConstants.SECONDS_MINUTE,
    ]
      .map(part => twoDigits(Math.floor(part)))
      .join(':');
  }
}
