import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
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
    CoreFilesComponent,
    CoreFormatTextDirective,
    CoreIconComponent,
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

  readonly title: string = this.params.get('title');
  readonly content: string = this.params.get('content');
  readonly component?: string = this.params.get('component');
  readonly componentId?: string | number = this.params.get('componentId');
  readonly files: CoreWSFile[] = this.params.get('files') ?? [];
  readonly filter?: boolean = this.params.get('filter');
  readonly contextLevel?: string = this.params.get('contextLevel');
  readonly instanceId?: number = this.params.get('instanceId');
  readonly courseId?: number = this.params.get('courseId');

  closeModal(): void {
    void this.modal?.dismiss();
  }
}
