import { Pipe, inject, PipeTransform } from '@angular/core';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { toNumber } from '@providers/utils/utils/flags';
import { CoreLanguagePipe } from './language-pipe';

/** Shows a number of bytes as a readable size. */
@Pipe({ name: 'coreBytesToSize', pure: false })
export class CoreBytesToSizePipe
  extends CoreLanguagePipe<[number | string | null | undefined]>
  implements PipeTransform
{
  private readonly textUtils = inject(CoreTextUtilsProvider);

  protected write(bytes: number | string | null | undefined): string {
    const size = toNumber(bytes);

    return size === undefined || size < 0 ? '' : this.textUtils.bytesToSize(size, 2);
  }
}
