import { Component, inject } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import type { CoreWSFile } from '@providers/ws';

/** A whole text on a screen of its own, with its files. */
@Component({
  selector: 'page-core-viewer-text',
  templateUrl: 'text.html',
  imports: [
    CoreIconComponent,
    CoreFilesComponent,
    CoreFormatTextDirective,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
})
export class CoreViewerTextPage {
  private readonly params = inject(CoreNavParams);
  private readonly modal = inject(CoreModalRef, { optional: true });

  readonly title = this.params.get<string>('title');
  readonly content = this.params.get<string>('content');
  readonly component = this.params.get<string | undefined>('component');
  readonly componentId = this.params.get<string | number | undefined>('componentId');
  readonly files = this.params.get<CoreWSFile[] | undefined>('files') ?? [];
  readonly filter = this.params.get<boolean | undefined>('filter');
  readonly contextLevel = this.params.get<string | undefined>('contextLevel');
  readonly instanceId = this.params.get<number | undefined>('instanceId');
  readonly courseId = this.params.get<number | undefined>('courseId');

  closeModal(): void {
    void this.modal?.dismiss();
  }
}
