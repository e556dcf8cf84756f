import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef } from '@providers/navigator';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreConfigConstants } from '../../../../configconstants';

/** Questions and answers on the address of a site. */
@Component({
  selector: 'page-core-login-site-help',
  templateUrl: 'site-help.html',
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
