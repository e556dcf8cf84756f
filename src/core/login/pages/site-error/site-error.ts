import { Component, inject } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreComponentsModule } from '@components/components.module';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

/** What to do about a site that cannot be reached. */
@Component({
  selector: 'page-core-login-site-error',
  templateUrl: 'site-error.html',
  styleUrl: '../login-pages.scss',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
    ...CoreComponentsModule,
    ...CoreDirectivesModule,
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
