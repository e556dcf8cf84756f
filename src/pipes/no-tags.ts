import { Pipe, PipeTransform } from '@angular/core';
import { readWords } from '@providers/utils/text/html';

/** Shows a text without its HTML tags. */
@Pipe({ name: 'coreNoTags' })
export class CoreNoTagsPipe implements PipeTransform {
  transform(text: string | null | undefined): string {
    return readWords(text);
  }
}
