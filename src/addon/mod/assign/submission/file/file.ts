import { Component, OnInit, inject } from '@angular/core';
import { CoreAttachmentsComponent } from '@components/attachments/attachments';
import { CoreFilesComponent } from '@components/files/files';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import type { CoreAttachedFile } from '@core/fileuploader/providers/fileuploader';
import { CoreFileSessionProvider } from '@providers/file-session';
import { AddonModAssignSubmissionPluginComponentBase } from '../../classes/submission-plugin-component';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignSubmissionFileHandler } from './handler';

/** The files that were handed in, or the list in which they are edited. */
@Component({
  selector: 'addon-mod-assign-submission-file',
  templateUrl: './file.html',
  imports: [CoreAttachmentsComponent, CoreFilesComponent, CoreLoadFailureComponent, PAGE_PARTS],
})
export class AddonModAssignSubmissionFileComponent
  extends AddonModAssignSubmissionPluginComponentBase
  implements OnInit
{
  readonly component = AddonModAssignProvider.COMPONENT;
  files: CoreAttachedFile[] = [];
  loaded = false;
  protected hasFailed = false;

  private readonly handler = inject(AddonModAssignSubmissionFileHandler);
  private readonly session = inject(CoreFileSessionProvider);

  ngOnInit(): void {
    void this.load();
  }

  async load(): Promise<void> {
    this.hasFailed = false;
    try {
      this.files = await this.handler.getShown(this.assign, this.submission, this.plugin);
      if (this.edit) {
        this.session.setFiles(this.component, this.assign.id, this.files);
      }
      this.loaded = true;
    } catch {
      // Files that can't be read now aren't gone.
      this.hasFailed = true;
    }
  }
}
