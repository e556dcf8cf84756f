import { Component, Directive } from '@angular/core';
import { CoreFilesComponent } from '@components/files/files';
import { PAGE_PARTS } from '@components/page-parts';
import type { CoreWSFile } from '@providers/ws';
import { AddonModAssignFeedbackPluginComponentBase } from '../../classes/feedback-plugin-component';
import { AddonModAssignProvider } from '../../providers/assign';
import { getSubmissionPluginAttachments } from '../../providers/rules';

@Directive()
abstract class FilesComponent extends AddonModAssignFeedbackPluginComponentBase {
  readonly component = AddonModAssignProvider.COMPONENT;
  files: CoreWSFile[] = [];

  protected override async readContent(): Promise<void> {
    this.files = getSubmissionPluginAttachments(this.plugin);
  }
}

@Component({
  selector: 'addon-mod-assign-feedback-edit-pdf',
  templateUrl: './files.html',
  imports: [CoreFilesComponent, PAGE_PARTS],
})
export class AddonModAssignFeedbackEditPdfComponent extends FilesComponent {}

@Component({
  selector: 'addon-mod-assign-feedback-file',
  templateUrl: './files.html',
  imports: [CoreFilesComponent, PAGE_PARTS],
})
export class AddonModAssignFeedbackFileComponent extends FilesComponent {}
