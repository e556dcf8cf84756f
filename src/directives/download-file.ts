import { Directive, Input, inject } from '@angular/core';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSFile } from '@providers/ws';

/** Opens a file of the site on a tap, and downloads it first if needed. */
@Directive({ selector: '[core-download-file]', host: { '(click)': 'open($event)' } })
export class CoreDownloadFileDirective {
  /** Without a file, taps aren't handled. */
  @Input('core-download-file') file?: CoreWSFile;
  @Input() component?: string;
  @Input() componentId?: string | number;

  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly fileHelper = inject(CoreFileHelperProvider);

  protected async open(event: Event): Promise<void> {
    if (!this.file) {
      return;
    }

    event.preventDefault();
    event.stopPropagation();
    const loading = this.domUtils.showModalLoading();
    try {
      await this.fileHelper.downloadAndOpenFile(this.file, this.component, this.componentId);
    } catch (error) {
      await this.domUtils.showErrorModalDefault(error, 'core.errordownloading', true);
    } finally {
      await loading.dismiss();
    }
  }
}
