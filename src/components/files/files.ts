import { Component, DoCheck, Input, IterableDiffers, inject } from '@angular/core';
import { CoreFileComponent } from '@components/file/file';
import { CoreLocalFileComponent } from '@components/local-file/local-file';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { escapeHTML } from '@providers/utils/text/escape';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** A list of files, of the site and of the device. */
@Component({
  selector: 'core-files',
  templateUrl: './files.html',
  imports: [CoreFileComponent, CoreFormatTextDirective, CoreLocalFileComponent],
})
export class CoreFilesComponent implements DoCheck {
  /** Files of the site, and local files, which have a `name`. */
  @Input() files?: any[];
  @Input() component?: string;
  @Input() componentId?: string | number;
  @Input({ transform: isTrueOrOne }) alwaysDownload = false;
  @Input({ transform: isTrueOrOne }) canDownload = true;
  @Input({ transform: isTrueOrOne }) showSize = true;
  @Input({ transform: isTrueOrOne }) showTime = true;
  /** Whether pictures, audio and video are shown themselves, above the list. */
  @Input({ transform: isTrueOrOne }) showInline = false;

  protected contentText = '';
  /** The files that `contentText` shows. */
  protected inlineFiles = new Set<unknown>();

  private readonly mimetypeUtils = inject(CoreMimetypeUtilsProvider);
  private readonly differ = inject(IterableDiffers).find([]).create();

  /** Pages change their lists in place. */
  ngDoCheck(): void {
    if (this.showInline && this.differ.diff(this.files ?? [])) {
      this.renderInlineFiles();
    }
  }

  private renderInlineFiles(): void {
    this.contentText = '';
    this.inlineFiles.clear();

    for (const file of this.files ?? []) {
      // What gets noted on the file stays here: other lists show the same record.
      const html = this.mimetypeUtils.getEmbeddedHtml(Object.create(file));
      if (html) {
        // A picture's name stands for it where it can't be seen.
        const alt = escapeHTML(file.filename || file.name);
        this.contentText += `<br>${html.replace('<img', () => `<img alt="${alt}"`)}`;
        this.inlineFiles.add(file);
      }
    }
  }
}
