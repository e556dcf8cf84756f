import { Component, DoCheck, Input, IterableDiffers, inject } from '@angular/core';
import { CoreFileComponent } from '@components/file/file';
import { CoreLocalFileComponent } from '@components/local-file/local-file';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { escapeHTML } from '@providers/utils/text/escape';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** A list of files from the site and from the device. */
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
  /** Whether to show pictures, audio and video inline, above the list. */
  @Input({ transform: isTrueOrOne }) showInline = false;

  protected contentText = '';
  /** The files that are shown inline in `contentText`. */
  protected inlineFiles = new Set<unknown>();

  private readonly mimetypeUtils = inject(CoreMimetypeUtilsProvider);
  private readonly differ = inject(IterableDiffers).find([]).create();

  /** Pages change the array in place, which doesn't call `ngOnChanges`. */
  ngDoCheck(): void {
    if (this.showInline && this.differ.diff(this.files ?? [])) {
      this.renderInlineFiles();
    }
  }

  private renderInlineFiles(): void {
    this.contentText = '';
    this.inlineFiles.clear();

    for (const file of this.files ?? []) {
      // A derived object keeps the added properties away from the file itself, which other lists may also show.
      const html = this.mimetypeUtils.getEmbeddedHtml(Object.create(file));
      if (html) {
        // A picture's name is its alternative text.
        const alt = escapeHTML(file.filename || file.name);
        this.contentText += `<br>${html.replace('<img', () => `<img alt="${alt}"`)}`;
        this.inlineFiles.add(file);
      }
    }
  }
}
