import { Component, EventEmitter, Input, OnInit, Output, inject } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { CoreAttachmentsComponent } from '@components/attachments/attachments';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreEditorRichTextEditorComponent } from '@core/editor/components/rich-text-editor/core-editor-rich-text-editor';
import { CoreDraftFiles } from '@core/fileuploader/providers/draft-files';
import { CoreSitesProvider } from '@providers/sites';
import type { AddonModForumData } from '../../providers/forum';
import type { AddonModForumPostFormData } from '../../providers/helper';

/**
 * The fields that all forms for a post share: subject, message and the attachments, which are collapsed at first. Other
 * fields are passed as content; those with the attribute `basic` are always visible.
 */
@Component({
  selector: 'addon-mod-forum-post-fields',
  templateUrl: './post-fields.html',
  styleUrl: './post-fields.scss',
  imports: [CoreAttachmentsComponent, CoreEditorRichTextEditorComponent, FormsModule, IonInput, PAGE_PARTS],
})
export class AddonModForumPostFieldsComponent implements OnInit {
  /** The component changes this object. */
  @Input({ required: true }) data!: AddonModForumPostFormData;
  @Input({ required: true }) messageControl!: FormControl<string | null>;
  @Input() forum?: AddonModForumData;
  @Input() component?: string;
  @Input() componentId?: number;
  @Input() editorName = '';
  /** Distinguishes drafts of the same forum. */
  @Input() draftExtraParams?: Record<string, unknown>;
  @Input() messagePlaceholder = '';
  @Input() canAttach = true;
  /** Whether the attachments and other options are expanded. At first they are if there are files. */
  @Input() advanced?: boolean;
  @Output() readonly advancedChange = new EventEmitter<boolean>();

  private readonly draftFiles = inject(CoreDraftFiles);
  private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

  ngOnInit(): void {
    this.advanced ??= this.data.files.length > 0;
    void this.unfoldForDraft();
  }

  onMessageChange(text: string | null): void {
    this.data.message = text;
  }

  toggleAdvanced(): void {
    this.advanced = !this.advanced;
    this.advancedChange.emit(this.advanced);
  }

  /**
   * Expands the options if the draft has files. Otherwise, files that were added before the system closed the app would
   * be neither visible nor sent.
   */
  private async unfoldForDraft(): Promise<void> {
    const { draftExtraParams, forum, siteId } = this;
    const files =
      forum &&
      (await this.draftFiles
        .find(['module', forum.cmid, 'message', draftExtraParams], siteId)
        .catch(() => undefined));
    if (files?.length && !this.advanced) {
      this.toggleAdvanced();
    }
  }
}
