import { Pipe, PipeTransform, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { sayAbout } from '@providers/utils/text/about';

/**
 * Names a button that exists in many rows after its action and its object, since screen readers don't connect it to its
 * row: `'core.delete'
 * translate
 * coreAbout: fileName`.
 */
@Pipe({ name: 'coreAbout' })
export class CoreAboutPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(action: string, name: string | null | undefined): string {
    return sayAbout(action, name, this.translate);
  }
}
