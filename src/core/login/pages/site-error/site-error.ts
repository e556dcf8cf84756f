import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

/** What to do about a site that cannot be reached. */
@Component({
  selector: 'page-core-login-site-error',
  templateUrl: 'site-error.html',
  styleUrl: '../login-pages.scss',
  imports: [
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
export class CoreLoginSiteErrorPage {
  private readonly modal = inject(CoreModalRef);
  private readonly params = inject(CoreNavParams);

  readonly siteUrl: string = this.params.get('siteUrl');
  /** What the site's administrator should look at. May hold markup. */
  readonly issue?: string = this.params.get('issue');

  closeModal(): void {
    void this.modal.dismiss();
  }
}
