import { Pipe, PipeTransform, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { sayAbout } from '@providers/utils/text/about';

/**
 * Names a button that stands in many rows by what it does and to what, since its row can only be seen:
 * `'core.delete' | translate | coreAbout: fileName`.
 */
@Pipe({ name: 'coreAbout' })
export class CoreAboutPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(action: string, name: string | null | undefined): string {
    return sayAbout(action, name, this.translate);
  }
}
