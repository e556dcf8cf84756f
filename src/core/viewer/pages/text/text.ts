import { Component, inject } from '@angular/core';
import { CoreFilesComponent } from '@components/files/files';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import type { CoreWSFile } from '@providers/ws';

/** A whole text on a separate page, with its files. */
@Component({
  selector: 'page-core-viewer-text',
  templateUrl: 'text.html',
  imports: [PAGE_PARTS, CoreFilesComponent, CoreModalHeaderComponent],
})
export class CoreViewerTextPage {
  private readonly params = inject(CoreNavParams);

  readonly title: string = this.params.get('title');
  readonly content: string = this.params.get('content');
  readonly component?: string = this.params.get('component');
  readonly componentId?: string | number = this.params.get('componentId');
  readonly files: CoreWSFile[] = this.params.get('files') ?? [];
  readonly filter?: boolean = this.params.get('filter');
  readonly contextLevel?: string = this.params.get('contextLevel');
  readonly instanceId?: number = this.params.get('instanceId');
  readonly courseId?: number = this.params.get('courseId');
  readonly byStudents?: boolean = this.params.get('byStudents');
}
