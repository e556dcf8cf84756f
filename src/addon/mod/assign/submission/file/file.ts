import { Component, inject } from '@angular/core';
import { CoreAttachmentsComponent } from '@components/attachments/attachments';
import { CoreFilesComponent } from '@components/files/files';
import { PAGE_PARTS } from '@components/page-parts';
import type { CoreAttachedFile } from '@core/fileuploader/providers/fileuploader';
import { CoreFileSessionProvider } from '@providers/file-session';
import { AddonModAssignSubmissionPluginComponentBase } from '../../classes/submission-plugin-component';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignSubmissionFileHandler } from './handler';

/** The submitted files, or the list in which they are edited. */
@Component({
  selector: 'addon-mod-assign-submission-file',
  templateUrl: './file.html',
  imports: [CoreAttachmentsComponent, CoreFilesComponent, PAGE_PARTS],
})
export class AddonModAssignSubmissionFileComponent extends AddonModAssignSubmissionPluginComponentBase {
  readonly component = AddonModAssignProvider.COMPONENT;
  files: CoreAttachedFile[] = [];

  private readonly handler = inject(AddonModAssignSubmissionFileHandler);
  private readonly session = inject(CoreFileSessionProvider);

  protected override async readContent(): Promise<void> {
    this.files = await this.handler.getShown(this.assign, this.submission, this.plugin);
    if (this.edit) {
      this.session.setFiles(this.component, this.assign.id, this.files);
    }
  }
}
