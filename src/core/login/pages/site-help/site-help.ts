import { Component, inject } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreComponentsModule } from '@components/components.module';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreModalRef } from '@providers/navigator';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreConfigConstants } from '../../../../configconstants';

/** Questions and answers on the address of a site. */
@Component({
  selector: 'page-core-login-site-help',
  templateUrl: 'site-help.html',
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
export class CoreLoginSiteHelpPage {
  private readonly modal = inject(CoreModalRef);
  private readonly translate = inject(TranslateService);

  readonly urlImageHtml = '<img src="assets/img/login/faq_url.png" alt="" role="presentation">';
  readonly setupLinkHtml = inject(CoreUrlUtilsProvider)
    .buildLink(CoreConfigConstants.newsitelink, CoreConfigConstants.newsitelink)
    .replace('<a ', `<a title="${this.translate.instant('core.login.faqsetupsitelinktitle')}" `);

  closeHelp(): void {
    void this.modal.dismiss();
  }
}
