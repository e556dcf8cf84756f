import { Pipe, PipeTransform } from '@angular/core';
import { sayAbout } from '@providers/utils/text/about';

/**
 * Names a button that stands in many rows by what it does and to what, since its row can only be seen:
 * `'core.delete' | translate | coreAbout: fileName`.
 */
@Pipe({ name: 'coreAbout' })
export class CoreAboutPipe implements PipeTransform {
  readonly transform = sayAbout;
}
